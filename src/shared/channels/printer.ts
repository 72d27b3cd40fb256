export interface PrinterChannels {}

export interface PrinterEvents {}
