/*
 * Tells whether the user's own agent is offered and connected, and waits for it on request. The
 * wait looks once a second for up to three minutes, and also ends with the editor or when a newer
 * wait begins.
 */
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { BridgeState } from './Around.ts';

/** In milliseconds. */
const pause = 1000;
const patience = 180_000;

/** The user's own agent, as the builder offers it. */
export class LocalAgent implements BridgeState {
  isAwaited = false;
  /** A new wait ends the one before. */
  private waits = 0;

  constructor(
    private readonly editor: EditorController,
    private readonly redraw: () => void,
  ) {}

  get isOffered(): boolean {
    return this.editor.hasFeature('agentBridgeController');
  }

  get isConnected(): boolean {
    return qz_main.agentBridgeController?.isConnected() ?? false;
  }

  get agent(): string {
    return qz_main.agentBridgeController?.getAgentInfo()?.name ?? '';
  }

  async connect(): Promise<boolean> {
    const bridge = await this.editor.use('agentBridgeController');
    if (!bridge) return false;
    const number = ++this.waits;
    if (!bridge.isConnected()) bridge.headerToggleHandler();
    this.isAwaited = true;
    this.redraw();
    const end = performance.now() + patience;
    while (!bridge.isConnected() && number === this.waits && performance.now() < end && !this.editor.lifetime.aborted) {
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
    // An overtaken wait leaves isAwaited alone, since the newer one still needs it to be true.
    if (number !== this.waits) return false;
    this.isAwaited = false;
    this.redraw();
    return bridge.isConnected();
  }
}
