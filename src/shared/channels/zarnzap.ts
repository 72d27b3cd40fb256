export interface ZarnZapChannels {}

export interface ZarnZapEvents {}
