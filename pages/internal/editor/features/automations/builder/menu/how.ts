/*
 * Offers four ways of making the result, each a pairing of whether AI reads and whether AI writes.
 * howModel needs only the automation and the catalogue, and gives each way its words, its two
 * steps and its cost. howMenu adds what depends on the open menu: whether the mode can be chosen,
 * which one is in use, and the change that a choice makes.
 */
import type { IconName } from '#common/icons.ts';
import { contentTypeOf } from '#contract/automations/catalogue.ts';
import { setMode } from '#contract/automations/choices.ts';
import { type MakeMode, modeCan, modeOf } from '#contract/automations/modes.ts';
import type { Automation } from '#contract/automations/record.ts';
import { readApp } from '#contract/automations/source.ts';
import { makeNoun } from '#contract/automations/wordings.ts';
import type { Around } from '../Around.ts';
import type { PartMenu } from '../PartMenu.ts';
import type { MenuContent, MenuRow } from './MenuContent.ts';

/** The menu for the mode in which the automation makes its result. */
export function howMenu(menu: PartMenu): MenuContent {
  const { copy, around } = menu;
  return {
    title: 'How should Quazel do it?',
    groups: [
      {
        rows: howModel(copy, around).map(({ mode, icon, ...row }) => {
          const { can, note } = modeCan(copy, mode, around.catalogue);
          const choose = () => menu.finish(setMode(copy, mode, around.catalogue));
          return { ...row, picture: { icon }, isSelected: modeOf(copy) === mode, isDisabled: !can, note, choose };
        }),
      },
    ],
  };
}

interface Way extends Pick<MenuRow, 'label' | 'sub' | 'flow'> {
  readonly mode: MakeMode;
  readonly icon: IconName;
}

export function howModel(copy: Automation, { catalogue }: Pick<Around, 'catalogue'>): Way[] {
  // Without an app to read, or with an app that has no words of its own, the labels say "item" and
  // "items".
  const { item: one = 'item', items: many = 'items' } = readApp(copy, catalogue) ?? {};
  // The two flags decide both steps and the cost. For 'pick' AI reads but does not write, so it
  // shows "AI reads", "Placed as is" and "Uses 1 AI message". Writing is tested first, so a way
  // that does both shows only the credits.
  const way = (mode: MakeMode, icon: IconName, label: string, sub: string, readsAI: boolean, writesAI: boolean): Way => ({
    mode,
    icon,
    label,
    sub,
    flow: {
      steps: [
        { label: readsAI ? 'AI reads' : `Exact ${many}`, isAI: readsAI },
        { label: writesAI ? 'AI writes' : 'Placed as is', isAI: writesAI },
      ],
      cost: writesAI ? 'Uses AI credits' : readsAI ? 'Uses 1 AI message' : 'No credits',
    },
  });
  return [
    way('ai', 'sparkles', 'AI makes it', `Best for summaries, groups or a ${makeNoun(copy, catalogue)}`, true, true),
    way('copy', 'copy', `Add each ${one} as it is`, `One ${pieceOf(copy, catalogue)} per ${one}`, false, false),
    way('pick', 'forms', 'AI fills in the details', 'Like an amount or a due date in the text', true, false),
    way('listed', 'list-check', 'AI makes it from your picks', `Only the ${many} you choose`, false, true),
  ];
}

const pieces: Readonly<Record<string, string>> = { notes: 'note', table: 'row', kanban: 'card', gantt: 'task', calendar: 'event' };

/** The word for what a single item becomes. */
export function pieceOf(copy: Automation, catalogue: Around['catalogue']): string {
  const type = contentTypeOf(catalogue, copy);
  // No type, and a type without an entry in pieces, both end as "piece".
  return (type && pieces[type.id]) || 'piece';
}
