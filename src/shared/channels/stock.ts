export interface StockChannels {}

export interface StockEvents {}
