/*
 * Keeps the pinned power-ups as a small XML section of the project and changes their order. The
 * section is the only store: the getter parses it on each access, and no parsed copy is held. Each
 * change builds a whole new list and goes through `savePins`, which writes the section and
 * redraws.
 */
import { hvoEscapeXMLAttr } from '#common/utils/escaping.ts';
import { parseMarkup } from '../../model/saved/markup.ts';
import type { PowerupController } from './PowerupController.ts';
import type { PinnedPowerup } from './PowerupState.ts';

/**
 * Serves both as the key of the section and as the name of its root element.
 */
const section = 'pinned-powerups';

/** The power-ups that stand first for everybody: a section of the project. Owners and administrators sort them. */
export const pinOperations = {
  get pinnedPowerups(): PinnedPowerup[] {
    const xml = this.editor.projectSections.get(section);
    const elements = xml ? [...(parseMarkup(xml).firstElementChild?.children ?? [])] : [];
    return elements.flatMap((element) => {
      const id = element.getAttribute('id');
      // An element without an id is dropped, and a `sort` that is missing or no number counts as
      // 0. The order is that of the elements; `sort` is not used to arrange them.
      return id ? { id, sort: Number(element.getAttribute('sort')) || 0 } : [];
    });
  },

  /** The text of the section; empty without pins. */
  getPinnedPowerupXML(given?: readonly PinnedPowerup[]): string {
    const pins = given ?? this.pinnedPowerups;
    const one = ({ id, sort }: PinnedPowerup) => `<powerup id="${hvoEscapeXMLAttr(id)}" sort="${sort}"></powerup>`;
    return pins.length > 0 ? `<${section}>${pins.map(one).join('')}</${section}>` : '';
  },

  togglePin(id: string): void {
    const pins = this.pinnedPowerups;
    const others = pins.filter((pin) => pin.id !== id);
    // A shorter list means that the id was pinned, so it is left out; otherwise it is added at the
    // end.
    this.savePins(others.length < pins.length ? others : [...pins, { id, sort: pins.length + 1 }]);
  },

  sortPowerupPinnedHandler(from: string, to: string): void {
    if (!this.editor.rights.mayManage) return;
    const pins = this.pinnedPowerups;
    const [at, next] = [from, to].map((id) => pins.findIndex((pin) => pin.id === id)) as [number, number];
    // An id that is no longer pinned, perhaps through a co-editor's change, ends the move.
    if (at < 0 || next < 0) return;
    // `next` is the position before the removal. With A, B, C, moving A to C removes index 0 and
    // inserts at 2, which gives B, C, A.
    this.savePins(pins.toSpliced(at, 1).toSpliced(next, 0, pins[at] as PinnedPowerup));
  },

  savePins(pins: readonly PinnedPowerup[]): void {
    // The numbers are given anew from 1, so removals leave no gaps.
    this.editor.changeSection(section, this.getPinnedPowerupXML(pins.map(({ id }, index) => ({ id, sort: index + 1 }))));
    this.takePins();
  },

  /** Shows the pins after a change, here or by a co-editor. */
  takePins(): void {
    this.editor.redraw();
  },
} satisfies ThisType<PowerupController>;
