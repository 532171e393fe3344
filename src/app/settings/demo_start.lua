-- When the match begins: the machine plays for both sides, as fast as it can.
app_fixedframerate(8)
Misc_AIControlLocalPlayer()
