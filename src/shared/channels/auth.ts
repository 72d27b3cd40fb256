export interface AuthChannels {}

export interface AuthEvents {}
