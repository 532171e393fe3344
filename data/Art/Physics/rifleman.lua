include "common/man"
return MAN
