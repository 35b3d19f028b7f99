import { html, nothing } from 'lit';
import type { EditorController } from '../canvas/EditorController.ts';

/** What takes its turn in the dock, by `editor.enterAgentMode(agent)`. */
export interface DockAgent {
  readonly vekaDockClass: string;
  readonly dockTitle: string;
  /** An element that it keeps up to date itself. */
  readonly card: HTMLElement;
  /** The dock was closed, or another has taken it. */
  exitChatMode(): void;
}

/** The column at the far right, for conversations. */
export function dock({ dockAgent: agent }: EditorController): unknown {
  if (!agent) return nothing;
  return html`<aside id="qzVekaChatContainer" class="qz-side is-chat editor-dock ${agent.vekaDockClass}" aria-label=${agent.dockTitle}>
    ${agent.card}
  </aside>`;
}
