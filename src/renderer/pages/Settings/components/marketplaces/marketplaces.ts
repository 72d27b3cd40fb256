/** The name of a marketplace in the forms that Portuguese sentences need. */
export interface Marketplace {
  name: string;
  /** "no iFood": on iFood. */
  at: string;
  /** "pelo iFood": by iFood. */
  by: string;
  /** "o cardápio cadastrado no iFood": the menu that is stored at iFood. */
  storedMenu: string;
}

export const IFOOD: Marketplace = {
  name: 'iFood',
  at: 'no iFood',
  by: 'pelo iFood',
  storedMenu: 'o cardápio cadastrado no iFood',
};

export const NINEFOOD: Marketplace = {
  name: '99Food',
  at: 'no 99Food',
  by: 'pela 99Food',
  storedMenu: 'o cardápio cadastrado na 99Food',
};
