#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kits/calc/ByteBuffer.h"
#include "net/features/StatsInterface.h"

namespace Net
{

/// The contents of a report about a match: a schema of nested tables, and their rows. The service gets the
/// two as separate blocks, so that it needs each schema only once.
struct StatsReport
{
    struct Column
    {
        uint32_t id, table;
        std::string name;
        StatsInterface::ColumnType type;

        bool Write(ByteWriter& writer) const;
    };

    struct Table
    {
        uint32_t id;
        std::string name;
        int32_t parent;
        std::vector<uint32_t> columns;

        bool Write(ByteWriter& writer) const;
    };

    /// The value of one row in one column.
    class FieldValue
    {
    public:
        explicit FieldValue(uint32_t id) : column(id) {}
        virtual ~FieldValue() = default;

        /// False when too few bytes remain.
        virtual bool Read(ByteReader& reader) = 0;
        virtual void Write(ByteWriter& writer) const = 0;
        virtual std::string ToString() const = 0;

        const uint32_t column;
    };

    template<class T, StatsInterface::ColumnType type> class FieldValueOf : public FieldValue
    {
    public:
        using Value = T;
        static constexpr StatsInterface::ColumnType Type = type;

        explicit FieldValueOf(uint32_t id, T value = {}) : FieldValue(id), mValue(std::move(value)) {}

        bool Read(ByteReader& reader) override;
        void Write(ByteWriter& writer) const override;
        std::string ToString() const override;

    private:
        T mValue;
    };
    using FieldValueInt = FieldValueOf<int32_t, StatsInterface::Int>;
    using FieldValueUnsignedInt = FieldValueOf<uint32_t, StatsInterface::UnsignedInt>;
    using FieldValueFloat = FieldValueOf<float, StatsInterface::Float>;
    using FieldValueString = FieldValueOf<std::string, StatsInterface::String>;
    using FieldValueInt64 = FieldValueOf<int64_t, StatsInterface::Int64>;
    using FieldValueUnsignedInt64 = FieldValueOf<uint64_t, StatsInterface::UnsignedInt64>;

    struct Row
    {
        int32_t table;
        Row* parent;                                     // null at the top level
        std::vector<std::unique_ptr<FieldValue>> values; // in the order in which they were set
        std::vector<std::unique_ptr<Row>> children;
    };

    /// Ends at a list or a name that is too long for its count.
    ByteVector EncodeSchema() const;
    ByteVector EncodeRows() const;

    std::string name;
    uint32_t version = 0;
    std::vector<Column> columns; // an id is the index
    std::vector<Table> tables;   // the same
    std::vector<std::unique_ptr<Row>> rows;
};

}
