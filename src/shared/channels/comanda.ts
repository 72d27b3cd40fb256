export interface ComandaChannels {}

export interface ComandaEvents {}
