import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import { isTextField } from '#common/utils/focus.ts';
import { keyTable } from '#common/widgets/command.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import type { AssistantNews } from '#contract/ai/assistant.ts';
import type { ProjectStart } from '#contract/ai/start-prompt.ts';
import type { HandoffMessage } from '#contract/rooms/chat.ts';
import type { EditorCommand } from '../../canvas/input/command.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

/** The assistant as both editors have it. `place` is what the user works on: a page, or a board. */
export function assistantFeature(controller: Lazy<'hvoController'>, place: string) {
  const toggle = controller.run((assistant) => assistant.toggle());
  const search = controller.run((assistant, words: string) => assistant.openAndSendMessage(`Search this ${place}: ${words}`));
  const open = controller.run((assistant) => assistant.openChat());
  const begin = controller.run((assistant, start: ProjectStart) => assistant.begin(start));
  // In a local file the user's own agent may still be loading.
  const ask: EditorCommand = {
    label: 'Ask AI',
    keys: ['Ctrl+j'],
    works: 'always',
    isOffered: (editor) => offersAI() || editor.hasFeature('agentBridgeController'),
    run: (editor) => ask.isOffered?.(editor) === true && toggle(),
  };
  const feature: Feature = {
    controller,
    joined({ EDITOR }) {
      const { AIMODESHOT: start } = qz_main;
      qz_main.AIMODESHOT = undefined;
      if (start && EDITOR && start.dialog === undefined) begin(start);
    },
    parts: { zoomMenu: () => (offersAI() ? searchBox(place, search) : nothing) },
    menus: { dock: () => [offersAI() && { label: 'Veka', icon: 'sparkles', checked: qz_main.hvoController?.isOpen ?? false, run: open }] },
    // Also in the middle of a text, which she may be asked about.
    commands: [ask],
    keys: { writing: keyTable([ask]) },
    // The composer says what a question can be about.
    selectionChanged: () => void (qz_main.hvoController?.isOpen && qz_main.hvoController.redraw()),
    receivers: {
      halvoro: (news: AssistantNews) => qz_main.hvoController?.receive(news),
      teamchathandoff: controller.run((assistant, given: HandoffMessage) => assistant.followHandoff(given)),
    },
  };
  return { feature, toggle };
}

/** The search field in the zoom menu, whose keys are not for the menu's rows while one types here. */
function searchBox(place: string, search: (words: string) => unknown): TemplateResult {
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape' || event.key === 'Tab') return;
    event.stopPropagation();
    const field = event.currentTarget as HTMLInputElement;
    const words = field.value.trim();
    if (event.key !== 'Enter' || !words) return;
    // Else the key would begin a new line in the composer, which has the focus next.
    event.preventDefault();
    closePopovers();
    search(words);
  };
  const isWriting = isTextField(document.activeElement);
  return html`<label class="qz-field editor-zoom-search">
    ${icon('search')}<input id="qzZoomSearchInput" data-passing aria-label="Search this ${place}" placeholder="Search this ${place}" ?autofocus=${!isWriting} @keydown=${press} />
  </label>`;
}

const controller = new Lazy('hvoController', async () => (await import('./AssistantController.ts')).AssistantController);
const { feature, toggle } = assistantFeature(controller, 'page');

/** Veka, with whom one talks in the dock. */
export const assistant: Feature = {
  ...feature,
  parts: {
    ...feature.parts,
    railFoot: () =>
      offersAI()
        ? html`<button id="qzVekaLauncher" class="qz-tool" aria-label="Ask Veka" aria-pressed=${qz_main.hvoController?.isOpen ?? false} @click=${toggle}>
            ${qz_main.hvoController?.isWorkingUnseen ? html`<i class="qz-spinner"></i>` : icon('sparkles')}
          </button>`
        : nothing,
  },
};
