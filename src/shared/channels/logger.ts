export interface LoggerChannels {}

export interface LoggerEvents {}
