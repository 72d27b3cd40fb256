export interface PosChannels {}

export interface PosEvents {}
