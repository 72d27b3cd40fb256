export interface TablesChannels {}

export interface TablesEvents {}
