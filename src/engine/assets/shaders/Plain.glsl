// The picture and colour as they are, whatever the light does.
