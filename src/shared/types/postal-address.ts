/**
 * The address that belongs to a postal code. In a town with a single postal code, `street` and `neighborhood` are empty
 * texts.
 */
export interface PostalAddress {
  street: string;
  neighborhood: string;
  city: string;
  state: string;
}
