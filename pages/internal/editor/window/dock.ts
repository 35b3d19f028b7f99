import { html, nothing, type TemplateResult } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { type IconName, icon } from '#common/icons.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { splitter } from './splitter.ts';

const usualWidth = 304;
/** Stands beside the title, from where one comes to the team chat. */
const newMessages = html`<i id="qzVekaHeaderUnreadDot" class="qz-dot" role="img" aria-label="New messages in the team chat"></i>`;

/** An agent whose chat can open in the dock, by `editor.enterAgentMode(agent)`. */
export interface DockAgent {
  readonly vekaDockClass: string;
  readonly dockTitle: string;
  /** Stands beside its title. Without one that is the picture of the agent, or its initials. */
  readonly dockIcon?: IconName | undefined;
  readonly profileImageUrl?: string;
  /** Takes the place of either. */
  readonly dockSign?: unknown;
  /** An element that it keeps up to date itself. It begins with `dockHead`. */
  readonly card: HTMLElement;
  /** What closing the dock does; without it, the dock closes. */
  readonly leave?: () => unknown;
  /** The user has changed the width of the dock. */
  resized?(): void;
  /** The dock was closed, or another has taken it. */
  exitChatMode(): void;
}

/** The column at the far right, for conversations. */
export function dock(editor: EditorController): unknown {
  const { dockAgent: agent, dockWidth = usualWidth } = editor;
  if (!agent) return nothing;
  const store = (width: number) => editor.resizeDock(width);
  return html`<aside
    id="qzVekaChatContainer"
    class="qz-side is-chat editor-dock active ${agent.vekaDockClass}"
    style=${styleMap({ width: `min(${dockWidth}px, max(${usualWidth}px, 100vw - 340px))` })}
    aria-label=${agent.dockTitle}
  >
    ${agent.card}${qz_main.textChatController?.unreadLabel ? newMessages : nothing}${splitter(editor, { width: dockWidth, dir: -1, minWidth: usualWidth, store })}
  </aside>`;
}

/** The title of an agent, with the others that one can turn to, then its own tools. */
export function dockHead(
  editor: EditorController,
  { dockTitle, dockIcon, dockSign, profileImageUrl: picture, leave = () => editor.enterAgentMode(null) }: DockAgent,
  tools: unknown,
): TemplateResult {
  const agents = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, editor.featureItems('dock'));
  const title = html`${dockSign ?? (dockIcon ? icon(dockIcon) : avatar({ id: dockTitle, name: dockTitle, picture }))}<h2 class="qz-heading qz-clip">${dockTitle}</h2>`;
  const isAlone = qz_main.ZUVIVEVODUR || editor.featureItems('dock').filter(Boolean).length < 2;
  return html`<div class="qz-side-head">
    ${isAlone ? title : html`<button class="qz-btn is-plain is-flush" aria-haspopup="menu" @click=${agents}>${title}${icon('chevron-down')}</button>`}
    <span class="qz-grow"></span>${tools}${toolButton('Close Chat', 'x', leave)}
  </div>`;
}

declare global {
  interface QZ_Main {
    /** The chat with one persona is the whole application. */
    ZUVIVEVODUR?: boolean;
    /** The address that the users of that chat come from, and go back to. */
    HEYVEKA_DASHBOARD?: string;
  }
}
