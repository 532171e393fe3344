-- The tips of the load screen: first and last number in the text files. "isSkirmish" is true unless the match is a mission
-- or an operation, which have rules of their own.
locstring_id_start = 4001
locstring_id_end = isSkirmish and 4012 or 4007
