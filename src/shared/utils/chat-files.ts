/** The largest file that can be sent or received in a WhatsApp chat, in megabytes. */
export const LARGEST_CHAT_FILE_MB = 64;
export const LARGEST_CHAT_FILE = LARGEST_CHAT_FILE_MB * 1024 * 1024;
