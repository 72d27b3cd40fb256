/** `error` is a text for the user. `code` is only set for failures that a screen must recognise. */
export type Failure = { success: false; error: string; code?: string };

/** The answer of most requests. TypeScript lets the caller read `Data` only after checking `success`. */
export type Outcome<Data extends object = object> = ({ success: true } & Data) | Failure;
