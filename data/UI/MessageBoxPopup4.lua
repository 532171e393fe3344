include("MessageBoxPopup")
