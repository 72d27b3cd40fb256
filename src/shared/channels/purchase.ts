export interface PurchaseChannels {}

export interface PurchaseEvents {}
