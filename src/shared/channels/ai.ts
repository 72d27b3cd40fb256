export interface AiChannels {}

export interface AiEvents {}
