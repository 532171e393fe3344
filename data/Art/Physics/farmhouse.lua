include "common/things"
return panelled "farmhouse"
