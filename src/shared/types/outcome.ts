/** `code` is there where a screen treats one refusal apart. */
export type Failure = { success: false; error: string; code?: string };

/** What most requests answer: the caller must look at `success` before it can read the rest. */
export type Outcome<Data extends object = object> = ({ success: true } & Data) | Failure;
