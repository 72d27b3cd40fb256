import type { AiChannels, AiEvents } from './ai';
import type { AuthChannels, AuthEvents } from './auth';
import type { BackupChannels, BackupEvents } from './backup';
import type { CashChannels, CashEvents } from './cash';
import type { ComandaChannels, ComandaEvents } from './comanda';
import type { ConversationsChannels, ConversationsEvents } from './conversations';
import type { CustomersChannels, CustomersEvents } from './customers';
import type { DigitalMenuChannels, DigitalMenuEvents } from './digital-menu';
import type { FinancialChannels, FinancialEvents } from './financial';
import type { IFoodChannels, IFoodEvents } from './ifood';
import type { IFoodCatalogChannels } from './ifood-catalog';
import type { LoggerChannels, LoggerEvents } from './logger';
import type { MenuChannels, MenuEvents } from './menu';
import type { NetworkChannels, NetworkEvents } from './network';
import type { NineFoodChannels, NineFoodEvents } from './ninefood';
import type { NotificationsChannels, NotificationsEvents } from './notifications';
import type { OrdersChannels, OrdersEvents } from './orders';
import type { PosChannels, PosEvents } from './pos';
import type { PrinterChannels, PrinterEvents } from './printer';
import type { PurchaseChannels, PurchaseEvents } from './purchase';
import type { ReportsChannels, ReportsEvents } from './reports';
import type { RestaurantChannels, RestaurantEvents } from './restaurant';
import type { StockChannels, StockEvents } from './stock';
import type { SupplierChannels, SupplierEvents } from './supplier';
import type { SystemChannels, SystemEvents } from './system';
import type { TablesChannels, TablesEvents } from './tables';
import type { ZarnZapChannels, ZarnZapEvents } from './zarnzap';

/** All requests that a screen can send. `handle` and `invoke` take their types from this interface. */
export interface Channels
  extends
    AuthChannels,
    MenuChannels,
    OrdersChannels,
    CustomersChannels,
    ConversationsChannels,
    IFoodChannels,
    IFoodCatalogChannels,
    NineFoodChannels,
    PosChannels,
    TablesChannels,
    PrinterChannels,
    DigitalMenuChannels,
    ReportsChannels,
    CashChannels,
    FinancialChannels,
    RestaurantChannels,
    ZarnZapChannels,
    AiChannels,
    ComandaChannels,
    BackupChannels,
    LoggerChannels,
    SystemChannels,
    NotificationsChannels,
    NetworkChannels,
    StockChannels,
    SupplierChannels,
    PurchaseChannels {}

/** All events that the back end sends to the screens, with their payloads. */
export interface Events
  extends
    AuthEvents,
    MenuEvents,
    OrdersEvents,
    CustomersEvents,
    ConversationsEvents,
    IFoodEvents,
    NineFoodEvents,
    PosEvents,
    TablesEvents,
    PrinterEvents,
    DigitalMenuEvents,
    ReportsEvents,
    CashEvents,
    FinancialEvents,
    RestaurantEvents,
    ZarnZapEvents,
    AiEvents,
    ComandaEvents,
    BackupEvents,
    LoggerEvents,
    SystemEvents,
    NotificationsEvents,
    NetworkEvents,
    StockEvents,
    SupplierEvents,
    PurchaseEvents {}

export type ChannelName = keyof Channels;
export type EventName = keyof Events;

export type Invoke = <C extends ChannelName>(
  channel: C,
  ...args: Parameters<Channels[C]>
) => Promise<ReturnType<Channels[C]>>;

/** Calls `callback` each time the back end sends this event. Returns a function that ends the subscription. */
export type Subscribe = <E extends EventName>(event: E, callback: (payload: Events[E]) => void) => () => void;

/** How the screens reach the back end: each of ZarnFood's windows has this object as `window.desktop`. */
export interface DesktopBridge {
  /** The session token of the signed-in user. It is sent with each request, so that the back end knows who asks. */
  session?: string;
  invoke: Invoke;
  on: Subscribe;
}
