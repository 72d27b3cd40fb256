/** How the web menu charges for delivery: one fee, by distance in bands, or by neighbourhood. Amounts are reais. */
export interface DeliveryFeeConfig {
  mode: 'fixed' | 'distance' | 'neighborhood';
  fee?: number;
  maxRadiusKm?: number;
  /** 0 never gives free delivery. */
  freeAboveOrder?: number;
  /** In ascending order of `maxKm`. */
  ranges?: { maxKm: number; fee: number }[];
  zones?: { bairro: string; taxa: number }[];
}
