-- Words that the chat turns into stars while its filter is on. Whole words only, in any case.
Badwords =
{
    "arse", "arsehole", "asshole", "bastard", "bitch", "bollocks", "bullshit", "crap", "dickhead",
    "fuck", "fucker", "fucking", "shit", "twat", "wanker",
}
