import { lastingAddress } from '#common/media/picture-address.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { nothingToChange } from '#contract/ai/nothing-to-change.ts';
import type { ScreenStep, WidgetWords, WireframeAnswer } from '#contract/ai/wireframe.ts';
import type { WireframePage } from '#contract/powerups/wireframe.ts';
import { readGenerated } from '#editor/components/base/GeneratingToolbar.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { screenOf } from '../document/screen.ts';
import { deviceKey, deviceOr } from '../drawing/devices.ts';
import { colorUses } from '../drawing/looks/style-uses.ts';
import { styleable } from '../drawing/looks/themes.ts';
import { flowScreen } from '../layout/flow.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { type DescribedPictures, describedScreen } from './described-screen.ts';

/** A screen in words, what changes on the present one, or the widgets of a screen with their places, as agents write them. */
type Answer = Partial<WireframeAnswer> & Partial<WireframePage> & { readonly steps?: readonly ScreenStep[] };

/** Puts what the AI has made into a wireframe. Its title names one that the user has not named. */
export function takeWireframeAnswer(wireframe: QZ_Wireframe_ID, given: unknown): void {
  const answer: Answer = Object(readGenerated(given, 'wireframe'));
  const { steps, sections, menu = [], title = '' } = answer;
  // The user may have lost the right to edit while the AI wrote.
  if (wireframe.isReadonly) return;
  if (steps) {
    takeSteps(wireframe, steps, title);
    return;
  }
  const { accent, font } = answer;
  const look = { ...(accent && { accent }), ...(font && { font }) };
  const page = sections ? { ...pageFor(wireframe, { title, menu, sections }, answer.device), ...look } : sizedByDevice(answer);
  if (!page?.nodes.length) {
    display_ActionIndicator('The AI returned an empty wireframe. Please try again.');
    return;
  }
  const { title: written, ...untitled } = page;
  const named = { ...untitled, ...(written && !wireframe.text && { title: written }) };
  wireframe.useTemplate({ page: named }, true, wireframe.isBlank ? '' : wireframe.sizeMode);
}

function takeSteps(wireframe: QZ_Wireframe_ID, given: readonly ScreenStep[], title: string): void {
  const usesAccent = (id: string) => colorUses(wireframe.document?.nodes.find((node) => node.id === id)?.type ?? '').has('accent');
  // In a theme whose widgets have no colours of their own, a green button makes the accent of the whole screen green.
  const isForAll = (id?: string) => id === undefined || (!styleable(wireframe.wireTheme) && usesAccent(id));
  const accent = given.findLast((step) => step.do === 'style' && isForAll(step.id));
  const steps = given.map((step) => (step.do === 'picture' ? { ...step, image: lastingAddress(step.image) } : step));
  const state = () => [wireframe.data, wireframe.wireAccent, wireframe.text].join();
  const before = state();
  let added: readonly string[] = [];
  QZ_ChangeManager.edit([wireframe], () => {
    added = wireframe.change('amend', { steps }) ?? [];
    if (accent?.do === 'style') wireframe.wireAccent = accent.color;
    if (title) wireframe.text = title;
  });
  if (state() === before) throw new Error(nothingToChange);
  if (added.length > 0) wireframe.stage?.selection.select(added);
}

/** An empty frame takes the device that the words ask for; any other keeps its own, and its size. */
function pageFor(wireframe: QZ_Wireframe_ID, { sections, ...words }: DescribedPictures, wanted: string | undefined): WireframePage {
  const { isBlank, setting, wireLook } = wireframe;
  const device = isBlank ? (deviceKey(wanted) ?? 'phone') : wireframe.device;
  const { fluid, w, h } = deviceOr(device);
  const isSizedByHand = !isBlank && (fluid || wireframe.getSizeMode() === 'free');
  const size = isSizedByHand ? setting.hand : { w, h };
  const withAddress = (each: WidgetWords) => (each.picture ? { ...each, picture: lastingAddress(each.picture) } : each);
  const illustrated = sections.map(({ rows }) => ({ rows: rows.map((row) => row.map(withAddress)) }));
  return flowScreen({ ...describedScreen({ ...words, sections: illustrated }, screenOf({ device, size })), device, size }, wireLook);
}

/** A model that was told the size of a screen says that again, and not the one of the frame around it. */
function sizedByDevice({ w, h, ...page }: Answer): WireframePage | undefined {
  if (!page.nodes) return undefined;
  const isFree = deviceOr(page.device).fluid === true;
  return { ...(page as WireframePage), ...(isFree && w && h && { w, h }) };
}
