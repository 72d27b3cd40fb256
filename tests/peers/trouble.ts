/** Chances from 0 to 1, drawn anew for each request or event. */
export interface OrderTrouble {
  /** The list of events doesn't arrive. */
  failedPolls: number;
  /** An event is left out: it comes with a later list. */
  heldBack: number;
  /** An event stands twice in a list, or comes again although it was acknowledged. */
  doubled: number;
  /** A list is out of order. */
  shuffled: number;
  failedDetails: number;
  failedAcknowledgements: number;
  /** Confirming, dispatching and the like is refused, and not done. */
  failedActions: number;
}

/** What a marketplace's events and requests suffer: the same evening every time. */
export class Trouble {
  private chances: Partial<OrderTrouble> = {};
  private state = 20261225;

  /** What isn't named goes well. */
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

  /** The events as they arrive. */
  deliver<Event>(events: Event[]): Event[] {
    const list = events
      .filter(() => !this.happens('heldBack'))
      .flatMap((event) => (this.happens('doubled') ? [event, event] : [event]));
    return this.happens('shuffled') ? list.toSorted(() => this.chance() - 0.5) : list;
  }

  /** The events that are still there after some were acknowledged. */
  acknowledge<Event extends { id: string }>(events: Event[], ids: string[]): Event[] {
    const done = new Set(ids);
    return events.filter(({ id }) => !done.has(id) || this.happens('doubled'));
  }
}
