export interface NotificationsChannels {}

export interface NotificationsEvents {}
