export interface ReportsChannels {}

export interface ReportsEvents {}
