import { tellProblem } from '#common/problems.ts';
import { loadAITools } from '#editor/generating/load-ai-tools.ts';
import { QZ_Main } from '#editor/main/QZ_Main.ts';
import type { ProjectStore } from '#editor/store/ProjectStore.ts';
import { whiteboard } from './whiteboard.ts';

/** The main object of a whiteboard window. */
export class BoardMain extends QZ_Main {
  readonly IDEAMODE = true;

  /** What another program has stored for this board, by its id; shown once the board has loaded. */
  MCPACTION = new URLSearchParams(location.search).get('mcpaction');

  constructor() {
    super(whiteboard);
  }

  override async onLoadInterface(store: ProjectStore): Promise<void> {
    await super.onLoadInterface(store);
    const { editorController: editor } = this;
    if (this.MCPACTION && editor.EDITOR) await (await loadAITools(editor)).importMCPAction().catch(tellProblem);
  }
}
