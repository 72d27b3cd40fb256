/*
 * Defines the tabs of the settings page, in groups, and finds the tab that a URL asks for.
 * `SETTINGS_GROUPS` is the one list to edit: `TABS` is derived from it, and `findTab` searches
 * that. The text from the URL is decoded once more, put in lower case and trimmed, then tried
 * against two loose patterns, and at last compared with the full names. Text that fits nothing
 * leads to the first tab, so callers get a tab for any input.
 */
import {
  Banknote,
  BellRing,
  Boxes,
  DatabaseBackup,
  type LucideIcon,
  MessageCircle,
  Network,
  Printer,
  QrCode,
  ShoppingBag,
  SlidersHorizontal,
  Store,
  Users,
  Utensils,
  UtensilsCrossed,
} from 'lucide-react';
import { type ComponentType, lazy } from 'react';

export interface SettingsTab {
  /** The tab's label and heading. It is also the `tab` parameter in the page's URL. */
  name: string;
  description: string;
  icon: LucideIcon;
  /** The tab's content. Its code is loaded when the tab is first opened. */
  Content: ComponentType;
}

export interface SettingsGroup {
  title: string;
  tabs: readonly SettingsTab[];
}

/**
 * The order counts, because the first tab of the first group is the default. Names must differ in
 * more than upper and lower case, or `findTab` can't reach the later one. `lazy` is called here
 * and not while rendering, where it would make a new component type each time and the tab would
 * lose its state.
 */
export const SETTINGS_GROUPS: readonly SettingsGroup[] = [
  {
    title: 'Configurações do Negócio',
    tabs: [
      {
        name: 'Restaurante',
        description: 'Dados e horário de funcionamento',
        icon: Store,
        Content: lazy(() => import('./components/RestaurantTab')),
      },
      {
        name: 'Operações',
        description: 'Delivery, taxas e regras de entrega',
        icon: SlidersHorizontal,
        Content: lazy(() => import('./components/OperationsTab')),
      },
      {
        name: 'Mesas',
        description: 'Salão, áreas e mesas habilitadas',
        icon: Utensils,
        Content: lazy(() => import('./components/TablesSettingsTab')),
      },
      {
        name: 'Estoque',
        description: 'Controle de estoque e custeio',
        icon: Boxes,
        Content: lazy(() => import('./components/StockSettingsTab')),
      },
      {
        name: 'Caixa',
        description: 'Categorias de sangria e fechamentos',
        icon: Banknote,
        Content: lazy(() => import('./components/CashSettingsTab')),
      },
      {
        name: 'Equipe & Comanda',
        description: 'Garçons, acessos e comanda digital',
        icon: Users,
        Content: lazy(() => import('./components/ComandaTab')),
      },
    ],
  },
  {
    title: 'Hardware & Rede',
    tabs: [
      {
        name: 'Redes e Dispositivos',
        description: 'Painéis de cozinha, comanda e PDV',
        icon: Network,
        Content: lazy(() => import('./components/NetworkTab')),
      },
      {
        name: 'Impressão',
        description: 'Impressoras térmicas e vias de produção',
        icon: Printer,
        Content: lazy(() => import('./components/PrinterTab')),
      },
    ],
  },
  {
    title: 'Integrações Ativas',
    tabs: [
      {
        name: 'Cardápio Digital & Cupons',
        description: 'Link web, PWA e cupons de desconto',
        icon: QrCode,
        Content: lazy(() => import('./components/DigitalMenuTab')),
      },
      {
        name: 'iFood',
        description: 'API oficial, cardápio e status online',
        icon: ShoppingBag,
        Content: lazy(() => import('./components/IFoodTab')),
      },
      {
        name: '99Food',
        description: 'API oficial v3, cardápio e status online',
        icon: UtensilsCrossed,
        Content: lazy(() => import('./components/NineFoodTab')),
      },
      {
        name: 'WhatsApp',
        description: 'Garçom com IA (ZarnZap)',
        icon: MessageCircle,
        Content: lazy(() => import('./components/IAWhatsAppTab')),
      },
    ],
  },
  {
    title: 'Segurança & Sistema',
    tabs: [
      {
        name: 'Notificações',
        description: 'Alertas de novos pedidos e sons',
        icon: BellRing,
        Content: lazy(() => import('./components/NotificationTab')),
      },
      {
        name: 'Backup e Manutenção',
        description: 'Manutenção do banco de dados SQLite',
        icon: DatabaseBackup,
        Content: lazy(() => import('./components/SystemTab')),
      },
    ],
  },
];

const TABS = SETTINGS_GROUPS.flatMap(({ tabs }) => tabs);

/** The tab for the `tab` parameter of a URL. Names from older links work, too. The default is the first tab. */
export function findTab(query: string | null): SettingsTab {
  // A missing parameter becomes an empty string, which equals no tab's name. " Mesas " becomes
  // "mesas".
  const wanted = decode(query ?? '')
    .toLowerCase()
    .trim();
  const byName = (name: string) => TABS.find((tab) => tab.name.toLowerCase() === name);
  // Both "equipe" and the full name end here. The `!` relies on a tab with exactly this name in
  // the list, so a renamed tab needs a change here, too.
  if (wanted.startsWith('equipe')) return byName('equipe & comanda')!;
  // Matches anywhere in the text, with or without the accent. Another tab with one of these words
  // in its name couldn't be found by that name.
  if (/card[aá]pio|cupons/.test(wanted)) return byName('cardápio digital & cupons')!;
  return byName(wanted) ?? TABS[0]!;
}

/** Decodes the tab's name from the page's address a second time, because some links are URL-encoded twice. */
function decode(text: string): string {
  try {
    // A name that was encoded once arrives here already decoded and, having no percent sign, stays
    // as it is. After double encoding, "Opera%C3%A7%C3%B5es" arrives and becomes "Operações".
    return decodeURIComponent(text);
  } catch {
    // A stray percent sign, as in "100%", makes the decoding throw. The empty string then leads to
    // the default tab.
    return '';
  }
}
