include "common/things"
return house(4.8, 6.6, 2, 3.2)
