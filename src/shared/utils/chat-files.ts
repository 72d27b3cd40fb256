/** WhatsApp takes no larger ones from a computer, and no larger ones are fetched from there. */
export const LARGEST_CHAT_FILE_MB = 64;
export const LARGEST_CHAT_FILE = LARGEST_CHAT_FILE_MB * 1024 * 1024;
