export interface DigitalMenuChannels {}

export interface DigitalMenuEvents {}
