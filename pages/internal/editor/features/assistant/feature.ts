import { html } from 'lit';
import type { AssistantNews } from '../../../../../contract/ai/assistant.ts';
import { icon } from '../../../common/icons.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('hvoController', async () => (await import('./AssistantController.ts')).AssistantController);

const toggle = controller.run((assistant) => assistant.toggle());

/** Veka, with whom one talks in the dock. */
export const assistant: Feature = {
  controller,
  parts: {
    railFoot:
      () => html`<button id="qzVekaLauncher" class="qz-tool" aria-label="Ask Veka" aria-pressed=${qz_main.hvoController?.isOpen ?? false} @click=${toggle}>
      ${qz_main.hvoController?.isWorkingUnseen ? html`<i class="qz-spinner"></i>` : icon('sparkles')}
    </button>`,
  },
  menus: {
    dock: () => [
      {
        label: 'Veka',
        icon: 'sparkles',
        checked: qz_main.hvoController?.isOpen ?? false,
        run: controller.run((assistant) => assistant.openChat()),
      },
    ],
  },
  keys: { always: { 'Ctrl+j': toggle } },
  receivers: { halvoro: (news: AssistantNews) => qz_main.hvoController?.receive(news) },
};
