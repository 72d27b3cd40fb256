export interface FinancialChannels {}

export interface FinancialEvents {}
