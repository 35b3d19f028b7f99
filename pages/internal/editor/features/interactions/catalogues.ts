import type { IconName } from '#common/icons.ts';
import type { ActionType, Effect, EffectType, EventId } from '../../model/interactions.ts';

export const eventlisting: Readonly<Record<EventId, string>> = {
  qz_event_mouseclick: 'On Mouse Click',
  qz_event_mousehover: 'On Mouse Hover',
  qz_event_mouseout: 'On Mouse Out',
};

interface ActionEntry {
  readonly name: string;
  readonly icon: IconName;
  /** Stands before the name of its target. */
  readonly verb: string;
  readonly haseffects?: true;
}

/** The types of actions in the order of the menu, which has a separator after the first two. */
export const actionlisting: Readonly<Record<ActionType, ActionEntry>> = {
  pagelink: { name: 'Goto Page', icon: 'file', verb: 'Goto: ' },
  weblink: { name: 'Open URL', icon: 'world', verb: 'Goto: ' },
  complink: { name: 'Scroll to Component', icon: 'box', verb: 'ScrollTo: ' },
  showcomp: { name: 'Show Component', icon: 'eye', verb: 'Show: ', haseffects: true },
  hidecomp: { name: 'Hide Component', icon: 'eye-off', verb: 'Hide: ', haseffects: true },
  togglecomp: { name: 'Toggle Comp Visibility', icon: 'refresh', verb: 'Toggle: ', haseffects: true },
  replacecomp: { name: 'Replace Component', icon: 'copy', verb: 'Replace: ', haseffects: true },
};

/** The effects, with the first values of each one's own properties. */
export const effectlisting: Readonly<Record<EffectType, { readonly name: string; readonly own?: Partial<Effect> }>> = {
  fadein: { name: 'Fade In' },
  fadeout: { name: 'Fade Out' },
  slidein: { name: 'Slide In', own: { direction: 'left', initialPos: 100 } },
  slideout: { name: 'Slide Out', own: { direction: 'right', initialPos: 100 } },
  zoomin: { name: 'Zoom In', own: { scale: 50 } },
  zoomout: { name: 'Zoom Out', own: { scale: 50 } },
};
