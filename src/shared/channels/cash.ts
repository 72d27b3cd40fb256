export interface CashChannels {}

export interface CashEvents {}
