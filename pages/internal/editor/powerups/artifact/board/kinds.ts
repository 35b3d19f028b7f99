import { things } from '#contract/ai/things.ts';
import { kindTitleOf } from '#editor/components/base/layers.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';

/** What applications call the kinds that they meet most. */
const ownNames: Readonly<Record<string, string>> = {
  QZ_ImageComp: 'image',
  QZ_Text: 'text',
  QZ_Note2: 'sticky_note',
  QZ_CommentComp: 'comment',
  QZ_Section: 'section',
  QZ_Artifact_ID: 'artifact',
  QZ_PrototypeLite_ID: 'prototype',
  QZ_VideoMaker_ID: 'video',
};

/** All others that the AI makes have the names by which it knows them. */
const QZ_ARTIFACT_ITEM_TYPES: ReadonlyMap<string, string> = new Map([
  ...Object.entries(things).flatMap(([type, thing]) => ('comp' in thing ? [[thing.comp, type] as const] : [])),
  ...Object.entries(ownNames),
]);

const labels: Readonly<Record<string, string>> = { image: 'picture', video: 'video maker' };

export const boardItemType = ({ NAME }: QZ_Component): string | null => QZ_ARTIFACT_ITEM_TYPES.get(NAME) ?? null;

/** A kind is asked for by its type or by the name of its class. No kind at all asks for any item. */
export const kindMatch = (component: QZ_Component, kinds: readonly string[]): boolean =>
  kinds.length === 0 || kinds.some((kind) => kind === boardItemType(component) || kind === component.NAME);

/** Names several kinds in words, such as "a sticky note, a picture or a poll". */
export function kindPhrase(kinds: readonly string[]): string {
  const named = [...new Set(kinds.map(kindLabel))].map(withArticle);
  const last = named.pop() ?? 'an item';
  return named.length > 0 ? `${named.join(', ')} or ${last}` : last;
}

function kindLabel(kind: string): string {
  const type = QZ_ARTIFACT_ITEM_TYPES.get(kind) ?? kind;
  const thing = Object.hasOwn(things, type) ? things[type as keyof typeof things].label.toLowerCase() : undefined;
  return (
    labels[type] ??
    thing ??
    kindTitleOf({ NAME: type } as QZ_Component)
      .replaceAll('_', ' ')
      .trim()
      .toLowerCase()
  );
}

const withArticle = (label: string) => `${/^[aeiou]/.test(label) ? 'an' : 'a'} ${label}`;
