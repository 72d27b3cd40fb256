export interface ConversationsChannels {}

export interface ConversationsEvents {}
