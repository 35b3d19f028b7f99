/*
 * Lists the types of the catalogue that match the search, first those that fit the automation and
 * then the rest, and finishes with the chosen one set by setType.
 */
import type { ContentType } from '#contract/automations/catalogue.ts';
import { setType } from '#contract/automations/choices.ts';
import { fittingTypes } from '#contract/automations/reads.ts';
import type { PartMenu } from '../PartMenu.ts';
import { groupsWithRows, type MenuContent, type MenuRow } from './MenuContent.ts';

/** The menu for what the automation makes. */
export function makeMenu(menu: PartMenu): MenuContent {
  const { copy, around } = menu;
  const { types } = around.catalogue;
  const fitting = fittingTypes(copy, around.catalogue);
  const row = (type: ContentType): MenuRow => ({
    label: type.label,
    picture: { type },
    isSelected: copy.make.type === type.id,
    choose: () => menu.finish(setType(copy, type.id, around.catalogue)),
  });
  const found = types.filter(({ label, noun }) => menu.finds(`${label} ${noun}`));
  // Walks through the fitting ids, not the found types, so the order of fittingTypes is kept. An
  // id that the search has ruled out yields the empty array, which flatMap drops.
  const fits = fitting.flatMap((id) => found.find((type) => type.id === id) ?? []);
  return {
    title: 'What it makes',
    placeholder: 'Search what it can make',
    groups: groupsWithRows(
      { heading: copy.make.read ? 'Fits what it reads' : 'Often made', rows: fits.map(row) },
      { ...(fits.length > 0 && { heading: 'Everything else' }), rows: found.filter((type) => !fits.includes(type)).map(row) },
    ),
  };
}
