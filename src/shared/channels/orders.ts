export interface OrdersChannels {}

export interface OrdersEvents {}
