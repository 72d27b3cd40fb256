export interface NineFoodChannels {}

export interface NineFoodEvents {}
