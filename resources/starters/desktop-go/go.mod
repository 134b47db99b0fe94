module desktop-app

go 1.21
