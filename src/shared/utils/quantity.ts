/**
 * Turns a quantity into short text, with the first listed fraction that is less than 0.05 away.
 */
const FRACTIONS: [number, string][] = [
  [0.5, '1/2'],
  [0.333, '1/3'],
  [0.667, '2/3'],
  [0.25, '1/4'],
  [0.75, '3/4'],
];

export function formatQuantity(quantity: number): string {
  const hundredths = Math.round(quantity * 100);
  const whole = Math.floor(hundredths / 100);
  // Negative if the quantity was rounded up: 2.999 gives 3 and -0.001.
  const rest = quantity - whole;
  if (hundredths % 100 === 0 || rest < 0.01 - 1e-9) return String(whole);
  const near = FRACTIONS.find(([value]) => Math.abs(rest - value) < 0.05 - 1e-9);
  const fraction = near ? near[1] : rest.toFixed(2);
  return whole === 0 ? fraction : `${whole} ${fraction}`;
}
