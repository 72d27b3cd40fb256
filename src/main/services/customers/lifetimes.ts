/** So long the attendant's answer is worth something. After that a person must see to it. */
export const WORTH_ANSWERING_MS = 60 * 60_000;

/** So long an order is on its customer's mind, though nobody has said on the board that it was delivered. */
export const MEAL_MS = 6 * 60 * 60_000;

/** So long somebody who was silent still means the same conversation: the next evening's is another one. */
export const STILL_IN_MIND_MS = 12 * 60 * 60_000;
