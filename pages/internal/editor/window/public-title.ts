import { html, type TemplateResult } from 'lit';
import { logo } from '#common/logo.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** A visitor has neither a dashboard to go back to nor a menu. */
export const publicTitle = ({ projectObj }: EditorController): TemplateResult =>
  html`<span class="editor-public-title">${logo}<strong class="qz-clip">${projectObj?.title}</strong></span>`;
