import type { DiningTable } from '@shared/types/records';

/** How the cards with QR codes look. They stand on the tables, and guests scan them to order or to call a waiter. */
export interface CardDesign {
  format: keyof typeof FORMATS;
  theme: keyof typeof THEMES;
  showLogo: boolean;
  logoSize: 'sm' | 'md' | 'lg';
  showName: boolean;
  showLabel: boolean;
}

export type CardTable = Pick<DiningTable, 'number' | 'label'>;

export interface CardContent {
  table: CardTable;
  /** The picture of the QR code. */
  code: HTMLImageElement;
  logo: HTMLImageElement | null;
  restaurantName: string;
}

/** The sizes of the cards, and the sizes and positions of their parts, in pixels. */
export const FORMATS = {
  '15x10': {
    name: 'Totem 10x15 cm',
    folder: 'Totens_Mesas_10x15cm',
    size: '10x15cm',
    width: 1200,
    height: 1800,
    logo: { top: 110, width: 900, heights: { sm: 180, md: 240, lg: 290 }, gapBelow: 24, spaceIfMissing: 80 },
    restaurant: { font: 44 },
    band: { top: 780, height: 280 },
    plate: { top: 630, size: 580, radius: 28, shadowBlur: 30, shadowOffset: 14 },
    code: { size: 520 },
    label: { top: 1270, height: 92, font: 50, padding: 100, width: 360, middle: 1318, shadowBlur: 15, shadowOffset: 8 },
    title: { top: 1490, font: 46 },
    hint: { top: 1555, font: 28 },
    wordmark: { top: 1660, font: 42 },
  },
  '6x6': {
    name: 'Etiqueta 6x6 cm',
    folder: 'Etiquetas_Mesas_6x6cm',
    size: '6x6cm',
    width: 1000,
    height: 1000,
    logo: { top: 50, width: 700, heights: { sm: 80, md: 120, lg: 150 }, gapBelow: 12, spaceIfMissing: 40 },
    restaurant: { font: 32 },
    band: { top: 390, height: 180 },
    plate: { top: 260, size: 440, radius: 20, shadowBlur: 20, shadowOffset: 10 },
    code: { size: 400 },
    label: { top: 740, height: 68, font: 38, padding: 70, width: 260, middle: 775, shadowBlur: 10, shadowOffset: 5 },
    title: { top: 840, font: 34 },
    hint: null,
    wordmark: { top: 920, font: 30 },
  },
} as const;

const ACCENT = '#f59e0b';
const THEMES = {
  'clean-light': {
    background: '#ffffff',
    restaurant: '#18181b',
    pill: '#000000',
    pillText: '#ffffff',
    title: '#000000',
    hint: '#52525b',
  },
  'dark-premium': {
    background: '#000000',
    restaurant: '#f4f4f5',
    pill: '#ffffff',
    pillText: '#000000',
    title: '#ffffff',
    hint: '#a1a1aa',
  },
} as const;

const font = (weight: number, size: number) => `${weight} ${size}px Inter, system-ui, sans-serif`;

export function drawCard(
  canvas: HTMLCanvasElement,
  { table, code, logo, restaurantName }: CardContent,
  design: CardDesign,
) {
  const format = FORMATS[design.format];
  const colors = THEMES[design.theme];
  const { width, height } = format;
  const middle = width / 2;
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d')!;

  function fill(color: string, shadow?: { shadowBlur: number; shadowOffset: number; strength: number }) {
    context.shadowColor = `rgb(0 0 0 / ${shadow?.strength ?? 0})`;
    context.shadowBlur = shadow?.shadowBlur ?? 0;
    context.shadowOffsetY = shadow?.shadowOffset ?? 0;
    context.fillStyle = color;
    context.fill();
    context.shadowColor = 'transparent';
  }
  function write(text: string, top: number, weight: number, size: number, color: string) {
    context.font = font(weight, size);
    context.fillStyle = color;
    context.textAlign = 'center';
    context.textBaseline = 'top';
    context.fillText(text, middle, top);
  }
  function box(left: number, top: number, boxWidth: number, boxHeight: number, radius = 0) {
    context.beginPath();
    context.roundRect(left, top, boxWidth, boxHeight, radius);
  }

  box(0, 0, width, height);
  fill(colors.background);

  const { logo: place, restaurant, band, plate, label, title, hint, wordmark } = format;
  let top: number = place.top;
  if (design.showLogo && logo) {
    const scale = Math.min(place.width / logo.width, place.heights[design.logoSize] / logo.height, 1);
    context.drawImage(logo, middle - (logo.width * scale) / 2, top, logo.width * scale, logo.height * scale);
    top += logo.height * scale + place.gapBelow;
  } else top += place.spaceIfMissing;
  if (design.showName && restaurantName) {
    write(restaurantName.toLocaleUpperCase('pt-BR'), top, 800, restaurant.font, colors.restaurant);
  }

  box(0, band.top, width, band.height);
  fill(ACCENT);
  box(middle - plate.size / 2, plate.top, plate.size, plate.size, plate.radius);
  fill('#ffffff', { ...plate, strength: 0.35 });
  const { size } = format.code;
  context.drawImage(code, middle - size / 2, plate.top + (plate.size - size) / 2, size, size);

  if (design.showLabel) {
    const text = (table.label || `Mesa ${table.number}`).toLocaleUpperCase('pt-BR');
    context.font = font(900, label.font);
    const pillWidth = Math.max(context.measureText(text).width + label.padding, label.width);
    box(middle - pillWidth / 2, label.top, pillWidth, label.height, label.height / 2);
    fill(colors.pill, { ...label, strength: 0.2 });
    context.fillStyle = colors.pillText;
    context.textAlign = 'center';
    context.textBaseline = 'middle';
    context.fillText(text, middle, label.middle);
  }

  write('Garçom Digital', title.top, 900, title.font, colors.title);
  if (hint) write('Aponte a câmera do seu celular para fazer seu pedido', hint.top, 600, hint.font, colors.hint);

  context.font = font(900, wordmark.font);
  const [zarn, food] = [context.measureText('Zarn').width, context.measureText('Food').width];
  context.textAlign = 'left';
  context.textBaseline = 'top';
  context.fillStyle = ACCENT;
  context.fillText('Zarn', middle - (zarn + food) / 2, wordmark.top);
  context.fillStyle = colors.title;
  context.fillText('Food', middle - (zarn + food) / 2 + zarn, wordmark.top);
}

export function renderTableQrImage(content: CardContent, design: CardDesign): Promise<Blob> {
  const canvas = document.createElement('canvas');
  drawCard(canvas, content, design);
  return new Promise((done, fail) => {
    canvas.toBlob(
      (picture) => (picture ? done(picture) : fail(new Error('A imagem da mesa ficou vazia'))),
      'image/png',
    );
  });
}

export async function loadImage(address: string): Promise<HTMLImageElement | null> {
  const image = new Image();
  // Without this, a picture from another server would taint the canvas, which then can't be exported as a file.
  image.crossOrigin = 'anonymous';
  image.src = address;
  return image.decode().then(
    () => image,
    () => null,
  );
}

/** The card's path in the ZIP file, such as "Totens_Mesas_10x15cm/Mesa_07.png". */
export const cardFileName = ({ number }: CardTable, format: CardDesign['format']): string =>
  `${FORMATS[format].folder}/Mesa_${String(number).padStart(2, '0')}.png`;

/** The name of the ZIP file, such as "qrcodes_mesas_10x15cm_p_o___caf_.zip" for "Pão & Café". */
export function archiveName(restaurantName: string, format: CardDesign['format']): string {
  const name = restaurantName.toLowerCase().replaceAll(/[^a-z0-9]/g, '_') || 'zarnfood';
  return `qrcodes_mesas_${FORMATS[format].size}_${name}.zip`;
}
