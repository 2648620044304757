// Texture and colour without lighting.
