/**
 * The probability of each fault, from 0 to 1. For each request or event, a random number decides whether the fault
 * happens.
 */
export interface OrderTrouble {
  /** The request for new events fails. */
  failedPolls: number;
  /** An event is missing in the list, and comes with a later one. */
  heldBack: number;
  /** An event is in the list twice, or comes again although it was acknowledged. */
  doubled: number;
  /** The events in a list are in random order. */
  shuffled: number;
  failedDetails: number;
  failedAcknowledgements: number;
  /** Requests that change an order, such as confirming it, fail and change nothing. */
  failedActions: number;
}

/** Decides which of a marketplace's events and requests go wrong. Its random numbers are the same in every run. */
export class Trouble {
  private chances: Partial<OrderTrouble> = {};
  private state = 20261225;

  /** Sets the chances. Faults that aren't named never happen. */
  set(chances: Partial<OrderTrouble>): void {
    this.chances = chances;
  }

  happens(trouble: keyof OrderTrouble): boolean {
    const chance = this.chances[trouble] ?? 0;
    return chance > 0 && this.chance() < chance;
  }

  chance(): number {
    this.state = (Math.imul(this.state, 1_103_515_245) + 12_345) & 0x7fffffff;
    return this.state / 0x80000000;
  }

  /** The events as the hub receives them: some missing, doubled or out of order. */
  deliver<Event>(events: Event[]): Event[] {
    const list = events
      .filter(() => !this.happens('heldBack'))
      .flatMap((event) => (this.happens('doubled') ? [event, event] : [event]));
    return this.happens('shuffled') ? list.toSorted(() => this.chance() - 0.5) : list;
  }

  /** Removes acknowledged events. Some stay by mistake, and are sent again. */
  acknowledge<Event extends { id: string }>(events: Event[], ids: string[]): Event[] {
    const done = new Set(ids);
    return events.filter(({ id }) => !done.has(id) || this.happens('doubled'));
  }
}
