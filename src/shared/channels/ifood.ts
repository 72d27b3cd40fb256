export interface IFoodChannels {}

export interface IFoodEvents {}
