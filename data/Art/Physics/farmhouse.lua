include "common/things"
return house(4.9, 6.4, 4.7, 6.6)
