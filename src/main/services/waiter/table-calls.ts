import type { TableCallRequest } from '@shared/channels/tables';

const MOST_CALLS = 50;

export interface TableCall extends TableCallRequest {
  id: string;
  /** When it came, in milliseconds since 1970. */
  timestamp: number;
}

/** The guests who still wait for somebody, longest first. */
export class TableCalls {
  private readonly calls = new Map<string, TableCall>();

  /** The same call again keeps its place. */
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
