import type { WindowCalls } from '../../../../../contract/ai/hands.ts';
import type { QZ_Image } from '../../../common/records/QZ_Image.ts';
import { QZ_QuazelActionController } from '../../../editor/features/assistant/QZ_QuazelActionController.ts';
import type { Wanted } from '../../../editor/generating/batch/ask-for.ts';
import type { QZ_Component } from '../../../editor/model/QZ_Component.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { BoardAssistant } from './BoardAssistant.ts';
import { BoardPlan } from './BoardPlan.ts';
import { IntakeForm } from './IntakeForm.ts';
import { makeInSight } from './making.ts';

/** On a board several things come into one section, after some questions if they are many. */
export class BoardActions extends QZ_QuazelActionController<BoardAssistant> {
  private form: IntakeForm | undefined;
  private plan: BoardPlan | undefined;

  protected override get calls() {
    return {
      ...super.calls,
      ask: (asked: WindowCalls['ask']) => this.displayIntakeForm(asked),
      plan: (plan: WindowCalls['plan']) => this.displayBoardPlan(plan),
    };
  }

  protected override readonly actions = {
    copyComponent: { label: 'Copy what is selected', run: () => this.assistant.editor.editManager.copyComponent() },
    pasteComponent: { label: 'Paste', run: () => this.assistant.editor.editManager.pasteComponent() },
    gotoView: { label: 'Play the board', run: () => this.assistant.editor.enterPlayMode() },
    openChat: { label: 'Open the team chat', run: () => this.openTeamChat() },
    gotoTeamchat: { label: 'Open the team chat', run: () => this.openTeamChat() },
    startMeeting: {
      label: 'Start a meeting',
      run: async () => (await this.assistant.editor.use('videoChatController'))?.openVideoChatHandler(),
    },
    gotoLayers: {
      label: 'Open the layers',
      run: () => {
        const { editor } = this.assistant;
        if (!editor.sidebarShow) editor.openNavBarContent('qzNavLayersBtn');
      },
    },
  };

  private async openTeamChat(): Promise<void> {
    (await this.assistant.editor.use('textChatController'))?.openTextChatHandler();
  }

  override supersede(): void {
    this.form?.close();
    this.plan?.close();
    this.form = this.plan = undefined;
  }

  /** Further questions for the form that is open. */
  appendIntakeQuestions(questions: WindowCalls['ask']['questions']): void {
    this.form?.appendIntakeQuestions(questions);
  }

  private displayIntakeForm({ questions, words }: WindowCalls['ask']): undefined {
    const { assistant } = this;
    const changed = () => assistant.view.redraw();
    const form = new IntakeForm(questions, {
      changed,
      pickLogo: async () => (await assistant.editor.use('imageController'))?.pick('Choose a logo'),
      create: (answers, logo) => assistant.askWithAnswers(words, answers, logo),
    });
    this.form = form;
    assistant.conversation.addCard(() => form.draw());
  }

  private displayBoardPlan(plan: WindowCalls['plan']): undefined {
    const { assistant } = this;
    const { logo } = assistant;
    const card = new BoardPlan(plan, {
      changed: () => assistant.view.redraw(),
      create: async (items) => {
        const wanted = items.map((item) => ({ ...item, content: plan.content, imageurl: plan.imageurl }));
        card.tell(
          await this.processMultiBoardResults(plan.title, wanted, assistant.editor.lifetime, logo).catch(({ name, message }: Error) =>
            name === 'AbortError' ? 'Cancelled. Nothing was added.' : message,
          ),
        );
      },
    });
    this.plan = card;
    assistant.conversation.addCard(() => card.draw());
  }

  protected override async create(items: readonly Wanted[], signal: AbortSignal): Promise<string | undefined> {
    const [only, other] = items;
    if (only && !other) return super.create(items, signal);
    const title = items.map((item) => item.title).join(', ');
    return this.processMultiBoardResults(title.length > 60 ? `${title.slice(0, 58)}…` : title, items, signal);
  }

  protected override noteMade(made: readonly QZ_Component[]): void {
    for (const { cid } of made) this.assistant._noteSessionCid(cid);
    super.noteMade(made);
  }

  /** Makes all of these in one section, and answers what came of it. */
  private async processMultiBoardResults(title: string, items: readonly Wanted[], signal: AbortSignal, logo?: QZ_Image): Promise<string> {
    const { editor } = this.assistant;
    if (!editor.EDITOR) return 'You can only look at this board, so I cannot add anything.';
    const extra = logo ? await pictureOf(editor, logo) : [];
    const { section, items: made, problems } = await makeInSight(editor, { title, items, signal, extra });
    this.noteMade(section ? [section, ...made] : []);
    const count = made.length === 1 ? '1 thing' : `${made.length} things`;
    return [section ? `I have put ${count} into “${title}”.` : 'Nothing was made.', ...problems].join('\n\n');
  }
}

/** No larger than what it stands beside. */
async function pictureOf(editor: BoardController, { id, width, height }: QZ_Image): Promise<QZ_Component[]> {
  const component = await editor.newComponent('QZ_ImageComp');
  const scale = Math.min(1, 200 / (width || 200), 120 / (height || 120));
  const esize = { width: Math.round((width || 200) * scale), height: Math.round((height || 120) * scale) };
  return component ? [Object.assign(component, { imageID: id, maintainSize: true, esize, originalEsize: { width, height } })] : [];
}
