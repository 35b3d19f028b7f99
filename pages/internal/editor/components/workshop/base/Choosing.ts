import type { Votes } from '../../../../../../contract/rooms/acts.ts';
import { Voting } from './Voting.ts';

/** For each option of a new list, the position that it had; nothing for one that is new. */
export type Origins = readonly (number | undefined)[];

/** A widget whose votes stand under the positions of its options: they follow their option, also through undo and redo. */
export abstract class Choosing<Option> extends Voting {
  /** The property that holds the options. */
  protected abstract readonly listName: string;
  abstract get options(): readonly Option[];

  /** The stored text of a new list. */
  protected abstract writeList(options: readonly Option[], origins: Origins): string;

  /** One undo step; none when nothing changes. */
  saveOptions(
    options: readonly Option[],
    origins: Origins = options.map((_, index) => index),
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

  protected appendOption(option: Option): void {
    this.saveOptions([...this.options, option], [...this.positions, undefined]);
  }

  protected changeOption(index: number, change: (option: Option) => Option): void {
    this.saveOptions(this.options.map((option, each) => (each === index ? change(option) : option)));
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

  private replaceList(text: string, origins: Origins, restored: Votes = []): void {
    const before = String(Reflect.get(this, this.listName));
    const places = this.positions.map((index) => (origins.includes(index) ? origins.indexOf(index) : undefined));
    if (text === before && places.every((place, index) => place === index)) return;
    const moved = places.flatMap((place, index) =>
      place === index ? [] : [[String(index), place === undefined ? null : String(place)] as const],
    );
    const lost = moved.length + restored.length > 0 ? this.recount({ moved, restored }).restored : [];
    this.e2xml.addPropSingle(this.listName, text, 'default', true);
    this.undoBy((widget) => {
      // The positions mean nothing in a list that a co-editor has changed since.
      if (Reflect.get(widget, widget.listName) !== text) return;
      const isHeld = widget.positions.some((index) => !places.includes(index) && widget.isHeldByOthers(String(index), restored));
      if (!isHeld) widget.replaceList(before, places, lost);
    });
  }
}
