include "common/things"
return house(4.8, 6.2, 2.9, 5.3)
