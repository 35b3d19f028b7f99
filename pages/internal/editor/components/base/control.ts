import './control.css';
import { html, nothing, type TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { markup } from '#common/templates.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { sharedStyles } from './box.ts';
import { customLook } from './custom-css.ts';
import { glyph } from './glyph.ts';
import { type Fill, type Icon, inlineStyle } from './properties.ts';

/** The colours that untouched controls share, so that a screen of them looks of one piece. */
export const tones = { ink: '#1F2925', faint: '#68716D', line: '#AEB6B2', track: '#DDE2E0', wash: '#F1F3F2', paper: '#FFFFFF' };

/**
 * The `inkColor` of what brings white paper: on a dark board paper and ink change places, as if it lay on the board itself.
 * Paper of another colour stays as it is; what has no setting for it brings white.
 */
export function inkOnPaper(drawing: object): string | undefined {
  const {
    fillColor,
    fillColors,
    fillType,
    fillAlpha = 1,
    fontColor = tones.ink,
  } = drawing as Partial<Fill & Record<'fillColor' | 'fontColor', string>>;
  const isBare = fillType === 'none' || fillAlpha < 0.5;
  return isBare || /^#fff(fff)?$/i.test(fillColors?.[0] ?? fillColor ?? tones.paper) ? fontColor : undefined;
}

/**
 * The drawing of a component that has several pieces: like `box`, but they stand in a row, centred vertically, and are clipped at its edge.
 */
export const frame = (component: QZ_Component, content: unknown, own: StyleInfo = {}): TemplateResult =>
  html`<div class="kind-frame" style=${inlineStyle(...sharedStyles(component), own, customLook(component))}>${content}</div>`;

/** The text of a component as one line within its `frame`; it takes the room that is left. */
export const label = ({ text }: { readonly text: string }, own?: StyleInfo): TemplateResult =>
  html`<div class="kind-label" dir="auto" data-words style=${own ? inlineStyle(own) : nothing}>${markup(text)}</div>`;

/** The text of a component in several lines, from the top. */
export const lines = ({ text }: { readonly text: string }): TemplateResult =>
  html`<div class="kind-lines" dir="auto" data-words>${markup(text)}</div>`;

/** `content` with an icon on the side that is set. */
export const withIcon = ({ icon, iconPlace }: Icon, content: unknown): unknown[] =>
  // Both places are always there: a text that is being written stays the same element.
  iconPlace === 'right' ? [nothing, content, glyph(icon)] : [glyph(icon), content, nothing];
