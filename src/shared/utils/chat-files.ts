/**
 * The largest file that can be sent to a chat, in megabytes: WhatsApp's limit for computers. Larger files from
 * customers aren't downloaded.
 */
export const LARGEST_CHAT_FILE_MB = 64;
export const LARGEST_CHAT_FILE = LARGEST_CHAT_FILE_MB * 1024 * 1024;
