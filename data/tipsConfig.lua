-- The tips of the load screen: first and last number in the text files.
locstring_id_start = 4001
locstring_id_end = 4010
