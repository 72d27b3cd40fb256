import { create } from 'zustand';

const MOST_CALLS = 50;
let lastId = 0;

/** A guest's call from the web menu, for a waiter or for the bill. */
export interface TableCall {
  id: string;
  tableNumber: string;
  type: 'WAITER' | 'BILL';
  reason?: string | null;
  notes?: string | null;
  paymentMethod?: string | null;
  name?: string;
  /** When the guest called, in milliseconds since 1970. */
  timestamp: number;
  acknowledged: boolean;
}

type NewTableCall = Omit<TableCall, 'id' | 'timestamp' | 'acknowledged' | 'tableNumber'> & {
  tableNumber: string | number;
};

interface TableCallState {
  /** The newest call first. */
  calls: TableCall[];
  /** Adds a call. If an unanswered call of the same table and type exists, the new one replaces it. */
  addCall: (call: NewTableCall) => void;
  acknowledgeCall: (id: string) => void;
  acknowledgeByTable: (tableNumber: string | number) => void;
}

export const useTableCallStore = create<TableCallState>()((set) => {
  const acknowledge = (isMeant: (call: TableCall) => boolean) =>
    set(({ calls }) => ({ calls: calls.map((call) => (isMeant(call) ? { ...call, acknowledged: true } : call)) }));

  return {
    calls: [],
    addCall: (call) =>
      set(({ calls }) => {
        const tableNumber = String(call.tableNumber);
        const others = calls.filter(
          (other) => other.acknowledged || other.tableNumber !== tableNumber || other.type !== call.type,
        );
        const added = {
          ...call,
          tableNumber,
          id: String(++lastId),
          timestamp: Date.now(),
          acknowledged: false,
        };
        return { calls: [added, ...others].slice(0, MOST_CALLS) };
      }),
    acknowledgeCall: (id) => acknowledge((call) => call.id === id),
    acknowledgeByTable: (tableNumber) => acknowledge((call) => call.tableNumber === String(tableNumber)),
  };
});
