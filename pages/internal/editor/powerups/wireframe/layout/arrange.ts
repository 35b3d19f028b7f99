import type { LookSpec, Wireframe } from '#contract/powerups/wireframe.ts';
import { childrenOf, nodeBounds } from '../document/blocks.ts';
import { isGroup } from '../document/containers.ts';
import type { WireframeScreen } from '../document/screen.ts';
import { deviceOr } from '../drawing/devices.ts';
import { frameSize, needsLayout, type Setting } from './frame-size.ts';
import { relayout } from './relayout.ts';
import { stackLayout } from './stacks.ts';

/**
 * Works out what follows from a document, and changes the document that it is given. That happens at each drawing, alike in every window,
 * and is no edit.
 */
export function arrangeScreen(wireframe: Wireframe, setting: Setting, look: LookSpec): WireframeScreen {
  const { device } = setting;
  const { former } = deviceOr(device);
  if (!needsLayout(wireframe)) {
    if (wireframe.device && wireframe.device !== device) relayout(wireframe, device, look);
    else if (former && wireframe.frame?.w === former.w && wireframe.frame.h === former.h) relayout(wireframe, device, look, former);
    fitGroups(wireframe);
    stackLayout(wireframe.nodes, look);
    fitGroups(wireframe);
    wireframe.device = device;
  }
  return Object.assign(wireframe, { look, device, size: frameSize(wireframe, setting) });
}

/** A copy of the document with all that follows from it. */
export const arrangedScreen = (wireframe: Wireframe, setting: Setting, look: LookSpec): WireframeScreen =>
  arrangeScreen({ ...wireframe, nodes: wireframe.nodes.map((node) => ({ ...node })) }, setting, look);

/** A group is as large as what shows of its members, the innermost first. */
function fitGroups({ nodes }: Wireframe): void {
  for (const node of nodes.toReversed()) {
    if (!isGroup(node)) continue;
    const shown = childrenOf(nodes, node.id).filter(({ hidden }) => !hidden);
    if (shown.length > 0) Object.assign(node, nodeBounds(shown));
  }
}
