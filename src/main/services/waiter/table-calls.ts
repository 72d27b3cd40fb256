import type { TableCallRequest } from '@shared/channels/tables';

const MOST_CALLS = 50;

export interface TableCall extends TableCallRequest {
  id: string;
  /** When the guest called, in milliseconds since 1970. */
  timestamp: number;
}

/** The unanswered calls of guests at the tables, at most 50. */
export class TableCalls {
  private readonly calls = new Map<string, TableCall>();

  add(call: TableCallRequest): void {
    const timestamp = Date.now();
    const id = String(call.id || `${call.tableNumber}-${timestamp}`);
    this.calls.set(id, { ...call, id, timestamp });
    const [oldest] = this.calls.keys();
    if (this.calls.size > MOST_CALLS) this.calls.delete(oldest!);
  }

  list(): TableCall[] {
    return [...this.calls.values()];
  }

  acknowledge(id: string): void {
    this.calls.delete(id);
  }
}
