module am64x-app

go 1.21
