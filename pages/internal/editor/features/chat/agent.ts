import { tellProblem } from '#common/problems.ts';
import type { QZ_VideoTextChatItem } from '#common/records/QZ_VideoTextChatItem.ts';
import { readStored, writeStoredText } from '#common/utils/storage.ts';
import type { AgentStatus, ChatComponent, ForVeka } from '#contract/rooms/chat.ts';
import { getCompText } from '../../components/base/layers.ts';
import { componentsIn } from '../../generating/about.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { spotOf } from './Pointer.ts';
import type { TextChatController } from './TextChatController.ts';

/** What the line over the composer says of a request to Veka, and for how long, in milliseconds. */
const states = {
  start: ['Veka is thinking...', 90_000],
  busy: ['Veka is already answering another request', 4000],
  limit: ["You've reached your AI message limit", 4000],
  failed: ["Veka couldn't answer that, please try again", 4000],
  tip: ['Tip: mention @veka to ask AI about this board or discussion', 8000],
  privatereply: ['Veka replied privately to the person who asked', 4000],
} as const;

type State = keyof typeof states;

const isState = (state: string): state is State => Object.hasOwn(states, state);

/** Veka in the team chat, who answers there when somebody writes "@veka". */
export const agentOperations = {
  /** Any other state hides the line. What never ends has failed. */
  showAgentStatus(state: string): void {
    clearTimeout(this.agentTimer);
    const [text, time] = isState(state) ? states[state] : ['', 0];
    this.agentStatus = text;
    if (text) this.agentTimer = setTimeout(() => this.showAgentStatus(state === 'start' ? 'failed' : ''), time);
    this.redraw();
  },

  /** Why a request of the user's own has failed comes with it. */
  receiveAgentStatus({ state, error }: Partial<AgentStatus> & { error?: string }): void {
    if (state) this.showAgentStatus(state);
    if (!error || error === 'cancelled') return;
    this.showAgentStatus(/exhausted your AI credits/.test(error) ? 'limit' : 'failed');
    tellProblem(new Error(error));
  },

  /** Once for each user of this application. */
  showVekaTip(): void {
    if (!qz_main.IDEAMODE || readStored('qzTeamChatVekaTip')) return;
    writeStoredText('qzTeamChatVekaTip', '1');
    this.showAgentStatus('tip');
  },

  /** What goes with a message that mentions her. */
  forVeka(item: QZ_VideoTextChatItem, text: string): ForVeka | undefined {
    if (!/(?:^|\s)@veka(?![\w@-])/i.test(text)) return undefined;
    const can = this.editor.EDITOR ? (['answer', 'find', 'arrange', 'change', 'create'] as const) : (['answer', 'find'] as const);
    const selected = this.selectedComponents.map(({ cid }) => cid);
    return { reqid: `ai_${crypto.randomUUID()}`, context: this.vekaContext(item), selected, can: [...can] };
  },

  get selectedComponents(): readonly QZ_Component[] {
    return componentsIn(this.editor.selectedItems, { withGroupsAround: false });
  },

  /** What a message is about: the selection, and what lies at its spot. */
  vekaContext(item: QZ_VideoTextChatItem): ForVeka['context'] {
    const selected = this.selectedComponents.slice(0, 8).map(toldOf);
    const spot = spotOf(item);
    const isAt = ({ cid, HIDE, x, y, width, height }: QZ_Component) =>
      spot && cid && !HIDE && spot.x >= x && spot.x <= x + width && spot.y >= y && spot.y <= y + height;
    const [smallest] = (this.editor.page?.childComponents.data ?? [])
      .filter(isAt)
      .toSorted((one, other) => one.width * one.height - other.width * other.height);
    if (selected.length === 0 && !smallest) return null;
    return { ...(selected.length > 0 && { selected }), ...(smallest && { pointed: toldOf(smallest) }) };
  },
} satisfies ThisType<TextChatController>;

const toldOf = (component: QZ_Component): ChatComponent => ({
  cid: component.cid,
  type: component.NAME,
  label: getCompText(component),
});
