/*
 * Draws the events of a source, each with a menu for new actions, and below it the rows of its
 * actions and their effects. The rows hold no state of their own: each press calls the controller
 * with the slot, which is the source together with its event, and with the action or effect that
 * is meant. Which effect stands open is kept as an id in `interact.selectedEffect`. Names, icons
 * and the question whether an action takes effects come from the catalogues, so the menus follow
 * the order there.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { dropDown, numberBox, smallButton } from '#common/widgets/controls.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { row } from '../../components/base/rows.ts';
import {
  type Action,
  type ActionSource,
  type ActionType,
  actionsOf,
  type Effect,
  type EffectType,
  effectsOf,
  eventIds,
} from '../../model/interactions.ts';
import { actionlisting, effectlisting, eventlisting } from './catalogues.ts';
import type { EventActions, InteractController } from './InteractController.ts';

const directions = { left: 'Left', right: 'Right', top: 'Top', bottom: 'Bottom' };

/** The three events, each with its actions and their effects. */
export function eventListing(interact: InteractController, source: ActionSource): TemplateResult[] {
  return eventIds.map((event) => {
    // The slot tells the controller where an action belongs. Without the event, the same owner and
    // item would not say which of the lists of actions is meant.
    const slot = { ...source, event };
    const menu = Object.entries(actionlisting).map(([type, { name, icon }]): MenuItem => {
      return { label: name, icon, run: () => void interact.addAction(slot, type as ActionType) };
    });
    // The line is put in after the first two action types, whichever they are in the catalogue, so
    // their order there matters. `toSpliced` returns a new array and leaves `menu` as it was.
    return html`<div class="interact-event is-wide" role="group" aria-label=${eventlisting[event]}>
      <div class="interact-row">
        <span class="interact-name qz-quiet" @click=${pressButtonBeside}>${icon('pointer')}<span class="qz-clip">${eventlisting[event]}</span></span>
        ${menuButton('Add Action', 'plus', menu.toSpliced(2, 0, 'line'))}
      </div>
      ${actionsOf(source, event).map((action) => actionRow(interact, slot, action))}
    </div>`;
  });
}

function menuButton(label: string, name: IconName, items: MenuItem[]): TemplateResult {
  const open = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items);
  return html`<button class="qz-tool is-small" aria-label=${label} aria-haspopup="menu" @click=${open}>${icon(name)}</button>`;
}

/** The name of an event opens its menu too. */
const pressButtonBeside = ({ currentTarget }: Event) => ((currentTarget as Element).nextElementSibling as HTMLElement).click();

function actionRow(interact: InteractController, slot: EventActions, action: Action): unknown {
  const name = interact.displayName(action);
  // An action that the controller cannot name gets no row, and its effects are not shown either.
  // It stays in the data all the same.
  if (name === undefined) return nothing;
  const entry = actionlisting[action.type];
  const effects = Object.entries(effectlisting).map(([type, { name }]) => {
    return { label: name, run: () => void interact.addEffect(slot, action, type as EffectType) };
  });
  return html`<div class="interact-action">
    <div class="interact-row">
      <button class="interact-name" title="Click to edit action" @click=${() => interact.editAction(slot, action)}>
        ${icon(entry.icon)}<span class="qz-clip">${name}</span>
      </button>
      ${entry.haseffects ? menuButton('Add effect', 'sparkles', effects) : nothing}
      ${smallButton('Delete action', 'trash', () => interact.deleteAction(slot, action))}
    </div>
    ${hideOffer(interact, action)}
    ${effectsOf(action).map((effect) => effectRow(interact, slot, action, effect))}
  </div>`;
}

/** What is in view from the start cannot appear. */
function hideOffer(interact: InteractController, action: Action): unknown {
  // The offer concerns the target of the action, which may be another component than the owner of
  // the event, so `HIDE` is set on what `inViewTooSoon` returns.
  const target = interact.inViewTooSoon(action);
  if (!target) return nothing;
  return html`<div class="interact-row is-hint">
    <span class="interact-name">Already in view</span>
    <button class="qz-btn" @click=${() => interact.change(target, () => Object.assign(target, { HIDE: true }))}>Hide until then</button>
  </div>`;
}

function effectRow(interact: InteractController, slot: EventActions, action: Action, effect: Effect): TemplateResult {
  // An effect whose type is not in the catalogue is shown under its raw type, so that it can still
  // be opened and deleted.
  const { name = effect.type } = effectlisting[effect.type] ?? {};
  const isOpen = interact.selectedEffect === effect.id;
  const toggle = () => {
    // One id is kept for the whole panel, so opening an effect closes the one that was open. The
    // empty string closes it without opening another.
    interact.selectedEffect = isOpen ? '' : effect.id;
    interact.redraw();
  };
  // A function, so that the controls are built only for the open effect.
  const controls = () => effectControls(effect, (values) => interact.editEffect(slot, action, effect, values));
  return html`<div class="interact-row is-effect">
      <button class="interact-name" title="Click to edit effect" aria-expanded=${isOpen} @click=${toggle}>
        ${icon(isOpen ? 'chevron-down' : 'chevron-right')}<span class="qz-clip">${isOpen ? `Edit effect: ${name}` : name}</span>
      </button>
      ${smallButton('Delete effect', 'x', () => interact.deleteEffect(slot, action, effect))}
    </div>
    ${isOpen ? html`<div class="qz-section-body">${controls()}</div>` : nothing}`;
}

function effectControls(effect: Effect, write: (values: Partial<Effect>) => void): unknown[] {
  const { type, direction } = effect;
  const number = (label: string, name: 'delay' | 'duration' | 'initialPos' | 'scale', unit: string) => {
    // A missing or unreadable value shows as 0, and nothing is written until the user changes it.
    const property = {
      value: Number(effect[name]) || 0,
      // Times are stored as text and the other values as numbers: 500 in "Delay" writes { delay:
      // '500' }, while 40 in "Initial position" writes { initialPos: 40 }. The unit alone decides
      // this, so a new field in "ms" is stored as text as well.
      write: (value: number) => write({ [name]: unit === 'ms' ? String(value) : value }),
    };
    // Only a position may be negative, down to -60000. Times and scales start at 0.
    return row(label, numberBox(label, property, { icon: null, unit, decimals: 0, min: name === 'initialPos' ? -60_000 : 0, max: 60_000 }));
  };
  // Sliding in and sliding out share the property `initialPos`, which for sliding out holds the
  // place where the move ends. "Left" is only shown as the direction while none is set.
  const slide = () => [
    row('Direction', dropDown('Direction', { value: direction ?? 'left', write: (direction) => write({ direction }) }, directions)),
    number(type === 'slidein' ? 'Initial position' : 'Final position', 'initialPos', 'px'),
  ];
  return [
    number('Delay', 'delay', 'ms'),
    number('Duration', 'duration', 'ms'),
    type === 'slidein' || type === 'slideout' ? slide() : nothing,
    type === 'zoomin' || type === 'zoomout' ? number(type === 'zoomin' ? 'Initial scale' : 'Final scale', 'scale', '%') : nothing,
  ];
}
