export interface SupplierChannels {}

export interface SupplierEvents {}
