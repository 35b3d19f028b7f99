/*
 * Turns the events, queries and actions of an app into three lists of titles and short lines that
 * one can read. Retired events and hidden actions drop out, while queries all stay. Each list
 * keeps the order of its source, and the app itself is not changed.
 */
import type { App } from './catalogue.ts';
import { withArticle, withCapitalFirst, withSmallFirst } from './words.ts';

/** Something that an app can do, for somebody who looks through all of it. */
export interface AppCapability {
  readonly icon: 'bolt' | 'search' | 'send';
  readonly title: string;
  readonly lines: readonly string[];
  /**
   * Empty where none is given; those of an action are joined, as in "a, b".
   */
  readonly api: string;
  /** The user's sign-in does not reach so far. */
  readonly isOut: boolean;
}

/** What starts an automation, what can be read, and what can be sent. */
export function appCaps({
  connected = false,
  events,
  queries,
  actions,
  pickers,
}: App): Record<'starts' | 'reads' | 'sends', readonly AppCapability[]> {
  // An id that no picker has becomes "item", so that the line still reads as a sentence.
  const pickerOf = (id: string) => withArticle(pickers.find((picker) => picker.id === id)?.name ?? 'item');
  // Needs a connected app and an explicit false: where `available` is missing, nothing counts as
  // out.
  const isOut = ({ available }: { readonly available?: boolean }) => connected && available === false;
  return {
    starts: events
      .filter(({ retired }) => !retired)
      .map(({ label, reads, watch, api = '', ...event }) => ({
        icon: 'bolt',
        title: `When ${label}`,
        api,
        isOut: isOut(event),
        lines: [
          ...(reads ? [`Passes on ${reads.say}.`] : []),
          ...(watch ? [`Needs: ${watch.any ? 'nothing, or ' : ''}${pickerOf(watch.picker)} to watch`] : []),
        ],
      })),
    reads: queries.map(({ name, line, pick, ask, api = '' }) => ({
      icon: 'search',
      title: name,
      api,
      isOut: false,
      lines: [...(line ? [line] : []), `Needs: ${pick ? pickerOf(pick) : ask ? 'words to look for' : 'nothing'}`],
    })),
    sends: actions
      .filter(({ hidden }) => !hidden)
      .map(({ label, makes, fields, apis = [], ...action }) => {
        // Optional fields are not named; without a required one the joined text is empty and
        // "nothing" takes its place.
        const needs = fields.filter(({ required }) => required).map((field) => withSmallFirst(field.label));
        return {
          icon: 'send',
          title: withCapitalFirst(label),
          api: apis.join(', '),
          isOut: isOut(action),
          lines: [
            ...(action.public ? ['Posts where anyone can see it, after your tap.'] : []),
            ...(!action.public && makes?.length ? [`For an automation that makes a ${makes.join(' or ')}.`] : []),
            `Needs: ${needs.join(', ') || 'nothing'}`,
          ],
        };
      }),
  };
}
