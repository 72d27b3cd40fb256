export interface CustomersChannels {}

export interface CustomersEvents {}
