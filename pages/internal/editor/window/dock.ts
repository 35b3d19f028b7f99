import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '../../common/icons.ts';
import { avatar } from '../../common/widgets/avatar.ts';
import { toolButton } from '../../common/widgets/controls.ts';
import { openMenu } from '../../common/widgets/menu.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** What takes its turn in the dock, by `editor.enterAgentMode(agent)`. */
export interface DockAgent {
  readonly vekaDockClass: string;
  readonly dockTitle: string;
  /** Stands beside its title. Without one that is the picture of the agent, or its initials. */
  readonly dockIcon?: IconName;
  readonly profileImageUrl?: string;
  /** An element that it keeps up to date itself. It begins with `dockHead`. */
  readonly card: HTMLElement;
  /** The dock was closed, or another has taken it. */
  exitChatMode(): void;
}

/** The column at the far right, for conversations. */
export function dock({ dockAgent: agent }: EditorController): unknown {
  if (!agent) return nothing;
  return html`<aside id="qzVekaChatContainer" class="qz-side is-chat editor-dock active ${agent.vekaDockClass}" aria-label=${agent.dockTitle}>
    ${agent.card}
  </aside>`;
}

/** The title of an agent, with the others that one can turn to, then its own tools. */
export function dockHead(
  editor: EditorController,
  { dockTitle, dockIcon, profileImageUrl: picture }: DockAgent,
  tools: unknown,
): TemplateResult {
  const agents = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, editor.featureItems('dock'));
  const title = html`${dockIcon ? icon(dockIcon) : avatar({ id: dockTitle, name: dockTitle, picture })}<h2 class="qz-heading qz-clip">${dockTitle}</h2>`;
  const isAlone = editor.featureItems('dock').filter(Boolean).length < 2;
  return html`<div class="qz-side-head">
    ${isAlone ? title : html`<button class="qz-btn is-plain is-flush" aria-haspopup="menu" @click=${agents}>${title}${icon('chevron-down')}</button>`}
    <span class="qz-grow"></span>${tools}${toolButton('Close Chat', 'x', () => editor.enterAgentMode(null))}
  </div>`;
}
