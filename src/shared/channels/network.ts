export interface NetworkChannels {}

export interface NetworkEvents {}
