-- For every model in this folder and below it; an .abp file has the last word.
simvis_attributes = { CanCastLocalAmbientOcclusion = 1 }
