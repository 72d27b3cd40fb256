export interface BackupChannels {}

export interface BackupEvents {}
