export interface RestaurantChannels {}

export interface RestaurantEvents {}
