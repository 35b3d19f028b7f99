import type { PackRecord } from '#contract/records/SavedComponentRecord.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_ComponentItem } from '../../components/base/family.ts';
import { type Redrawable, renderSoon } from '../../model/render-queue.ts';
import { builtInGroups } from './built-in.ts';
import { catalogue } from './catalogue.ts';

export type Groups = Readonly<Record<string, readonly QZ_ComponentItem[]>>;

/** The state that the topics of the palette share. */
export abstract class ComponentListState implements Redrawable {
  currentCategory = 'featured';
  /** The last one shown that is not the project's own; none before any was asked for. */
  previousCategory: string | undefined;
  hasReadProject = false;
  /** The project's symbols and its team's packs, with the last request for them. */
  packs: readonly PackRecord[] = [];
  packsRequest: unknown;
  /** Counts the categories that were asked for: only the last one shows. */
  turn = 0;
  /** What was sought in the categories that are not shown. */
  readonly searches = new Map<string, string>();
  /** The items of the shown category, by the group that they stand in; null while they are fetched. */
  groups: Groups | null = builtInGroups('featured') ?? null;
  /** Why they could not be fetched. */
  problem = '';
  readonly openGroups = new Set(Object.keys(catalogue).slice(0, 1));
  /** What the search field holds. */
  search = '';
  /** The order of the categories in this project, by their ids. */
  readonly sortPacks = new Map<string, number>();

  constructor(readonly editor: EditorController) {}

  abstract renderNow(): void;

  redraw(): void {
    renderSoon(this);
  }
}
