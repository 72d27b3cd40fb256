export interface SystemChannels {}

export interface SystemEvents {}
