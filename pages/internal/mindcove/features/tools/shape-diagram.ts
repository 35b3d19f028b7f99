import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { TopbarController } from './TopbarController.ts';

/** What a diagram is that uses the shapes of a pack. Those of any other pack say nothing about it. */
const contexts: Readonly<Record<string, string>> = {
  bioicons: 'bio science diagram',
  circuits: 'circuit diagram',
  pandid: 'P&ID piping diagram',
  aws6: 'AWS cloud architecture',
  azure: 'Azure cloud architecture',
  'google-cloud': 'Google Cloud architecture',
  'oracle-cloud': 'Oracle Cloud architecture',
  cisco: 'Cisco network architecture diagram',
  kubernetes: 'Kubernetes architecture',
  sap: 'SAP architecture',
  sapbtp: 'SAP BTP architecture',
  sketchy: 'sketchy diagram',
  general3d: '3D flowchart',
  'uml-general': 'UML diagram',
  'uml-sketchy': 'sketchy UML diagram',
  'cloud-isometric': 'cloud isometric diagram',
  weblayouts: 'web layout diagram',
  mobilelayouts: 'mobile layout diagram',
};

/** The user's words, which may say already what kind of diagram they mean. */
export function shapeDiagramWords(words: string, pack = 'general'): string {
  const { [pack]: context = '' } = contexts;
  const [first = ''] = context.toLowerCase().split(' ');
  return context && !words.toLowerCase().includes(first) ? `${context}: ${words}` : words;
}

/** Asks Veka for a diagram with the shapes of the open pack. */
export function shapeDiagramPrompt(topbar: TopbarController, packOf: () => string | undefined): TemplateResult {
  const press = (event: KeyboardEvent) => {
    const field = event.currentTarget as HTMLInputElement;
    const words = field.value.trim();
    if (event.key !== 'Enter' || !words) return;
    // Else the key would begin a new line in the composer, which has the focus next.
    event.preventDefault();
    field.value = '';
    topbar.closeAllTopMenus();
    const pack = packOf();
    const sending = { pack, isSettled: true };
    void topbar.editor.use('hvoController').then((assistant) => assistant?.openAndSendMessage(shapeDiagramWords(words, pack), sending));
  };
  return html`<label class="qz-field board-shape-prompt">
    ${icon('sparkles')}<input id="qzShapeAIPromptInput" aria-label="Diagram with AI" placeholder="Describe a diagram for AI" @keydown=${press} />
  </label>`;
}
