/** What a postal code says about an address. A town with a single code has neither street nor neighbourhood: ''. */
export interface PostalAddress {
  street: string;
  neighborhood: string;
  city: string;
  state: string;
}
