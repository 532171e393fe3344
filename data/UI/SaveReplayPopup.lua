include("SaveGamePopup")
