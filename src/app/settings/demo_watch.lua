-- Plays a recording as fast as the machine can and ends the program with it.
app_fixedframerate(8)
timer_addframe("if not app_isgamealive() then quit() end")
