export interface MenuChannels {}

export interface MenuEvents {}
