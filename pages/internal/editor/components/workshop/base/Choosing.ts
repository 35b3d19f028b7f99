import type { Act, Votes } from '#contract/rooms/acts.ts';
import type { TallyRules } from '#contract/rooms/tally.ts';
import { isSame } from '#editor/model/values.ts';
import type { ActingComponent } from '#editor/room/SharedPage.ts';
import { Voting } from './Voting.ts';

/** The origins of a new list of options: the position that each one had, or undefined for one that is new. */
export type OptionOrigins = readonly (number | undefined)[];

/** Lists that the service has refused, by their widget: its page may be fetched anew before the last refusal comes. */
const refusedLists = new Map<string, Act<'list'>[]>();

/** A widget whose votes stand under the positions of its options: they follow their option, also through undo and redo. */
export abstract class Choosing<Option> extends Voting implements ActingComponent {
  protected abstract override readonly rules: TallyRules & { readonly list: string };
  /** What the text of a list holds. */
  protected abstract optionsIn(text: string): readonly Option[];

  get options(): readonly Option[] {
    return this.optionsIn(this.listText);
  }

  /** The stored text of a new list. */
  protected abstract writeList(options: readonly Option[], origins: OptionOrigins): string;

  /** One undo step; none when nothing changes. */
  saveOptions(
    options: readonly Option[],
    origins: OptionOrigins = options.map((_, index) => index),
    text = this.writeList(options, origins),
  ): void {
    this.edit(() => this.replaceList(text, origins));
  }

  removeOption(index: number): void {
    this.arrange(this.positions.filter((each) => each !== index));
  }

  moveOption(from: number, to: number): void {
    this.arrange(this.positions.toSpliced(from, 1).toSpliced(to, 0, from));
  }

  override textAfter(name: string, text: string, act: Act): string | undefined {
    return name === this.rules.list && act.type === 'list' ? act.text : super.textAfter(name, text, act);
  }

  /** Others have changed the options meanwhile. What the user has written goes into theirs; votes hold by position, so no option moves. */
  doAgain(act: Act, isFollowed: boolean): void {
    if (act.type !== 'list') return;
    const refused = [...(refusedLists.get(this.cid) ?? []), act];
    refusedLists.set(this.cid, refused);
    if (isFollowed) return;
    refusedLists.delete(this.cid);
    // Among the same options it would only be refused again: this user may not change them any more.
    if (refused[0]?.among === this.listText) return;
    const options = [...this.options];
    const placeOf = (option?: Option) => (option === undefined ? -1 : options.findIndex((each) => isSame(each, option)));
    for (const { text, among = '' } of refused) {
      const before = this.optionsIn(among);
      const written = [...this.optionsIn(text).entries()].filter(([, option]) => !before.some((each) => isSame(each, option)));
      for (const [index, option] of written) {
        const place = placeOf(before[index]);
        if (place < 0) options.push(option);
        else options[place] = option;
      }
    }
    const { positions } = this;
    this.saveOptions(
      options,
      [...options.keys()].map((index) => positions[index]),
    );
  }

  /** Positions hold only among the options that this window has. */
  protected override perform(propName: string, act: Act): void {
    super.perform(propName, { ...act, among: this.listText } as Act);
  }

  protected appendOption(option: Option): void {
    this.saveOptions([...this.options, option], [...this.positions, undefined]);
  }

  protected changeOption(index: number, change: (option: Option) => Option): void {
    this.saveOptions(this.options.map((option, each) => (each === index ? change(option) : option)));
  }

  private get listText(): string {
    return String(Reflect.get(this, this.rules.list));
  }

  private get positions(): number[] {
    return [...this.options.keys()];
  }

  private arrange(origins: readonly number[]): void {
    const { options } = this;
    const kept = origins.filter((origin) => origin in options);
    this.saveOptions(
      kept.map((origin) => options[origin] as Option),
      kept,
    );
  }

  private replaceList(text: string, origins: OptionOrigins, restored: Votes = []): void {
    const before = this.listText;
    const places = this.positions.map((index) => (origins.includes(index) ? origins.indexOf(index) : undefined));
    if (text === before && places.every((place, index) => place === index)) return;
    const moved = places.flatMap((place, index) =>
      place === index ? [] : [[String(index), place === undefined ? null : String(place)] as const],
    );
    const lost = moved.length + restored.length > 0 ? this.recount({ moved, restored }).restored : [];
    this.perform(this.rules.list, { type: 'list', text });
    this.undoBy((widget) => {
      // The positions mean nothing in a list that a co-editor has changed since.
      if (widget.listText !== text) return;
      const isHeld = widget.positions.some((index) => !places.includes(index) && widget.isHeldByOthers(String(index), restored));
      if (!isHeld) widget.replaceList(before, places, lost);
    });
  }
}
