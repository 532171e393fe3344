#include "kits/script/LuaPatternCost.h"

#include <cctype>
#include <vector>

namespace
{
class PatternTrial
{
public:
    static constexpr size_t NoMatch = std::string_view::npos;

    PatternTrial(std::string_view text, std::string_view pattern, int64_t limit)
        : mText(text), mPattern(pattern), mLimit(limit)
    {}

    /// Where the match ends that begins at `at`.
    size_t MatchAt(size_t at)
    {
        mCaptures.clear();
        return Match(at, 0);
    }

    int64_t GetSteps() const { return mSteps; }
    bool IsOver() const { return mIsFaulty || mSteps > mLimit; }

private:
    struct Capture
    {
        size_t begin, end; // end is NoMatch while it is open
    };

    char PatternAt(size_t item) const { return item < mPattern.size() ? mPattern[item] : 0; }

    size_t Refuse()
    {
        mIsFaulty = true;
        return NoMatch;
    }

    /// Behind the letter, class or set that begins at `item`.
    size_t SkipClass(size_t item)
    {
        if (PatternAt(item) != '[')
        {
            if (PatternAt(item) != '%')
            {
                return item + 1;
            }
            if (PatternAt(item + 1))
            {
                return item + 2;
            }
            return Refuse();
        }
        item += PatternAt(item + 1) == '^' ? 2 : 1;
        do
        {
            if (!PatternAt(item))
            {
                return Refuse();
            }
            item += PatternAt(item) == '%' ? 2 : 1;
            ++mSteps;
        } while (PatternAt(item) != ']');
        return item + 1;
    }

    static bool IsInClass(unsigned char letter, unsigned char name)
    {
        constexpr std::string_view names = "acdlpsuwx";
        constexpr int (*tests[])(int) = {isalpha, iscntrl, isdigit, islower, ispunct,
                                         isspace, isupper, isalnum, isxdigit};
        const size_t index = names.find(char(std::tolower(name)));
        if (index == names.npos && std::tolower(name) != 'z')
        {
            return letter == name;
        }
        return (index == names.npos ? letter == 0 : tests[index](letter) != 0) == bool(std::islower(name));
    }

    bool Accepts(unsigned char letter, size_t item, size_t end)
    {
        const auto byte = [this](size_t at) { return static_cast<unsigned char>(mPattern[at]); };
        mSteps += int64_t(end - item);
        if (byte(item) != '[')
        {
            return byte(item) == '%' ? IsInClass(letter, byte(item + 1))
                                     : byte(item) == '.' || byte(item) == letter;
        }
        const bool isInverse = byte(item + 1) == '^';
        for (size_t at = item + 1 + isInverse; at + 1 < end; ++at)
        {
            const bool isClass = byte(at) == '%', isRange = !isClass && byte(at + 1) == '-' && at + 3 < end;
            if (isClass ? IsInClass(letter, byte(at + 1))
                        : letter >= byte(at) && letter <= byte(isRange ? at + 2 : at))
            {
                return !isInverse;
            }
            at += isClass ? 1 : isRange ? 2 : 0;
        }
        return isInverse;
    }

    size_t Match(size_t at, size_t item)
    {
        ++mSteps;
        const char first = PatternAt(item), second = PatternAt(item + 1);
        if (IsOver())
        {
            return NoMatch;
        }
        if (!first)
        {
            return at;
        }
        if (first == '$' && !second)
        {
            return at == mText.size() ? at : NoMatch;
        }
        if (first == '(' || first == ')')
        {
            return first == '(' ? Open(at, item) : Close(at, item);
        }
        if (first == '%' && second == 'b')
        {
            return MatchBalanced(at, item);
        }
        if (first == '%' && second == 'f')
        {
            return MatchFrontier(at, item + 2);
        }
        if (first == '%' && std::isdigit(static_cast<unsigned char>(second)))
        {
            return MatchCaptured(at, item);
        }
        return MatchRepeated(at, item);
    }

    size_t Open(size_t at, size_t item)
    {
        mCaptures.push_back({at, NoMatch});
        const size_t end = Match(at, item + 1);
        mCaptures.pop_back();
        return end;
    }

    size_t Close(size_t at, size_t item)
    {
        for (size_t i = mCaptures.size(); i-- > 0;)
        {
            if (mCaptures[i].end != NoMatch)
            {
                continue;
            }
            mCaptures[i].end = at;
            const size_t end = Match(at, item + 1);
            mCaptures[i].end = NoMatch;
            return end;
        }
        return Refuse();
    }

    size_t MatchBalanced(size_t at, size_t item)
    {
        const char open = PatternAt(item + 2), close = PatternAt(item + 3);
        if (!close)
        {
            return Refuse();
        }
        if (at >= mText.size() || mText[at] != open)
        {
            return NoMatch;
        }
        for (int depth = 1; ++at < mText.size(); ++mSteps)
        {
            depth += mText[at] == close ? -1 : mText[at] == open;
            if (depth == 0)
            {
                return Match(at + 1, item + 4);
            }
        }
        return NoMatch;
    }

    size_t MatchFrontier(size_t at, size_t set)
    {
        const size_t end = PatternAt(set) == '[' ? SkipClass(set) : Refuse();
        if (end == NoMatch || Accepts(at ? mText[at - 1] : 0, set, end) ||
            !Accepts(at < mText.size() ? mText[at] : 0, set, end))
        {
            return NoMatch;
        }
        return Match(at, end);
    }

    size_t MatchCaptured(size_t at, size_t item)
    {
        const size_t index = size_t(mPattern[item + 1] - '1');
        if (index >= mCaptures.size() || mCaptures[index].end == NoMatch)
        {
            return Refuse();
        }
        const std::string_view captured =
            mText.substr(mCaptures[index].begin, mCaptures[index].end - mCaptures[index].begin);
        mSteps += int64_t(captured.size());
        return mText.substr(at).starts_with(captured) ? Match(at + captured.size(), item + 2) : NoMatch;
    }

    size_t MatchRepeated(size_t at, size_t item)
    {
        const size_t end = SkipClass(item);
        if (end == NoMatch)
        {
            return NoMatch;
        }
        const auto accepts = [&](size_t place) {
            return place < mText.size() && Accepts(mText[place], item, end);
        };
        const char repeat = PatternAt(end);
        if (repeat == '-')
        {
            size_t found = Match(at, end + 1);
            while (found == NoMatch && !IsOver() && accepts(at))
            {
                found = Match(++at, end + 1);
            }
            return found;
        }
        if (repeat != '?' && repeat != '*' && repeat != '+')
        {
            return accepts(at) ? Match(at + 1, end) : NoMatch;
        }
        size_t count = 0;
        while ((repeat != '?' || count == 0) && !IsOver() && accepts(at + count))
        {
            ++count;
        }
        for (++count; count-- > size_t(repeat == '+') && !IsOver();)
        {
            if (const size_t found = Match(at + count, end + 1); found != NoMatch)
            {
                return found;
            }
        }
        return NoMatch;
    }

    std::string_view mText, mPattern;
    std::vector<Capture> mCaptures;
    int64_t mSteps = 0, mLimit;
    bool mIsFaulty = false;
};
}

int64_t CountPatternSteps(std::string_view text, std::string_view pattern, PatternSearch search,
                          int64_t limit)
{
    PatternTrial trial(text, pattern, limit);
    for (size_t at = 0; at <= text.size() && !trial.IsOver();)
    {
        const size_t end = trial.MatchAt(at);
        if (search == PatternSearch::AtStart ||
            (search == PatternSearch::First && end != PatternTrial::NoMatch))
        {
            break;
        }
        at = end != PatternTrial::NoMatch && end > at ? end : at + 1;
    }
    return trial.GetSteps();
}
