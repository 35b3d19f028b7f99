import type { IconName } from '#common/icons.ts';
import { isComponentBlank } from '#common/utils/content.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { MenuAction } from '#common/widgets/menu.ts';
import { drawnForms, things } from '#contract/ai/things.ts';
import type { OutputType } from '#contract/skills.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { aiSource } from './ai-source.ts';
import { kindNames } from './kinds.ts';
import { twins } from './twins.ts';

const shortenings: readonly (readonly [part: string, by: string])[] = [
  ['QZ_', ''],
  ['_ID', ''],
  ['2', ''],
  ['AdvancedDataGrid', 'Table'],
  ['BoardTable', 'Table'],
  ['DesignFrame', 'Design'],
  ['WireframeLite', 'Wireframe'],
  ['PrototypeLite', 'Prototype'],
  ['ImageComp', 'Image'],
  ['DataSimulator', 'Data Simulator'],
  ['StrategyMap', 'Strategy Map'],
  ['FloorPlan', 'Floor Plan'],
  ['TreeDiagram', 'Tree Diagram'],
  ['VideoMaker', 'Video Maker'],
  ['Markdown', 'Document'],
];

/** The name of a component's class, or of a form that is drawn, in conversions. Skills and agents know it by this name. */
export const getContextCompName = (name: string): string => shortenings.reduce((left, [part, by]) => left.replace(part, by), name);

/** The name of a class of components in words: "Tree Diagram". */
export const readableCompName = (name: string): string =>
  getContextCompName(name)
    .replace('StoryBoard', 'Storyboard')
    .replaceAll(/(?<=[a-z])(?=[A-Z])/g, ' ');

/** The first that the name contains decides. All others have the icon of their thing. */
const icons: readonly (readonly [part: string, icon: IconName])[] = [
  ['Flowchart', 'route'],
  ['Brainstorm', 'bulb'],
  ['Moodboard', 'palette'],
  ['Swimlane', 'layout-rows'],
  ['Cloud Architecture', 'stack-2'],
  ['Sequence', 'arrows-exchange'],
  ['Database', 'table'],
  ['TreeDiagram', 'sitemap'],
  ['MindMap', 'hierarchy'],
  ['KnowledgeGraph', 'share'],
  ['Wireframe', 'app-window'],
  ['Prototype', 'device-mobile'],
  ['Chart', 'chart-bar'],
  ['Spreadsheet', 'table-row'],
  ['Grid', 'table'],
  ['Table', 'table'],
  ['Kanban', 'layout-kanban'],
  ['Calendar', 'calendar'],
  ['Timeline', 'history'],
  ['CheckList', 'list-check'],
  ['Markdown', 'file-text'],
  ['Document', 'file-text'],
  ['Code', 'code'],
  ['Floor', 'home'],
  ['Map', 'map-pin'],
  ['Journey', 'route'],
  ['StoryBoard', 'presentation'],
  ['Poll', 'chart-bar'],
  ['Upvote', 'thumb-up'],
  ['Wheel', 'rotate-clockwise'],
  ['Design', 'palette'],
  ['Image', 'photo'],
];

export const getConvertIcon = (target: string): IconName =>
  icons.find(([part]) => target.includes(part))?.[1] ??
  Object.values(things).find((thing) => 'comp' in thing && target.includes(thing.comp))?.icon ??
  'components';

/** The icon of what a prompt makes; without a type the AI decides. */
export const outputIcon = (type?: OutputType): IconName => (type ? getConvertIcon(`${type.label} ${type.comp}`) : 'sparkles');

/** The targets into which the AI can convert a component: the classes that the service writes, and what it draws of several components. */
export function convertTargetsOf({ CONVERTAI, NAME }: QZ_Component): string[] {
  const writes = (CONVERTAI && aiSource()?.aiCredits?.writes) || [];
  const forms = [...drawnForms].flatMap(([form, aitype]) => (writes.includes(aitype) ? form : []));
  // Both are tables: a board has its own. What is drawn by hand is no other thing.
  const otherTable = qz_main.IDEAMODE ? 'QZ_AdvancedDataGrid' : 'QZ_BoardTable_ID';
  const twin = new Set([...Object.values(twins), otherTable]);
  const all = [...forms, ...writes.filter((name) => kindNames.includes(name) && !twin.has(name))];
  // Two classes may be one thing for a user.
  const names = all.map(getContextCompName);
  const own = getContextCompName(NAME);
  return all.filter((_, index) => names[index] !== own && names.indexOf(names[index] as string) === index);
}

/** The running AI jobs of components, each with what ends it. */
export const jobs = new WeakMap<QZ_Component, AbortController>();

/** How far that is, in words, where it takes several steps. */
const steps = new WeakMap<QZ_Component, string>();

export const stepOf = (component: QZ_Component): string | undefined => steps.get(component);

/** The toolbar of the component shows it, or else a line over the page. */
export function tellStep(editor: EditorController, component: QZ_Component, caption: string): void {
  steps.set(component, caption);
  const isShown = jobs.has(component) && editor.selectedItems.includes(component) && editor.lastQuickSetting;
  if (isShown) (editor.lastQuickSetting as { renderNow?(): void }).renderNow?.();
  else display_ActionIndicator(caption, 6000);
}

export const forgetStep = (component: QZ_Component): boolean => steps.delete(component);

/** A single component in which nobody has done anything yet: there is nothing to change, and nothing to make something else of. */
export const isUntouched = ([component, other]: readonly QZ_Component[]): boolean => !other && isComponentBlank(component);

/** The menu entry that has the AI convert what is selected. The quick toolbar then asks what else to consider. */
export function convertItem(editor: EditorController, items: readonly Owner[]): MenuAction | undefined {
  const [component] = items;
  const isOneKind = new Set(items.map((item) => !isGroup(item) && item.NAME)).size === 1;
  if (!component || isGroup(component) || !isOneKind || !editor.isEditing || jobs.has(component)) return undefined;
  if (items.length === 1 && isUntouched([component])) return undefined;
  const convert = (target: string, name: string) => {
    if (component.onPage) askingToolbar(editor, items)?.convertComp?.(target, name);
  };
  const targets = convertTargetsOf(component).map((target) => {
    const label = readableCompName(target);
    return { label, icon: getConvertIcon(target), run: () => convert(target, label) };
  });
  if (targets.length === 0) return undefined;
  const sorted = targets.sort((one, other) => one.label.localeCompare(other.label));
  return { label: 'Convert with AI', icon: 'replace', items: sorted, search: 'Search components...' };
}

/** The quick toolbar of these, in which the user says what the AI shall do. Nothing for whoever may only look. */
export function askingToolbar(
  editor: Pick<EditorController, 'EDITOR' | 'lastQuickSetting' | 'openSetting'>,
  items: readonly Owner[],
): AskingToolbar | null {
  if (!editor.EDITOR) return null;
  // The last answer has closed it.
  if (!editor.lastQuickSetting) editor.openSetting(items);
  return editor.lastQuickSetting as AskingToolbar | null;
}

interface AskingToolbar {
  ask?(mode: { readonly type: 'createai' | 'modifyai' | 'modifydata' | 'resizeai' }): void;
  convertComp?(target: string, name: string): void;
  openAIMenu?(): void;
  /** Puts words into the prompt. */
  suggest?(words: string): void;
  wait?(component: QZ_Component, work: (signal: AbortSignal) => Promise<unknown>): Promise<void>;
}
