import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';

/** Makes one prototype of several frames. */
interface PrototypeMaker {
  makePrototypeFromSelection(selection: null, frames: readonly QZ_Component[], options?: { readonly prompt?: string }): Promise<void>;
}

export const prototypeOperations = {
  /** Nothing where none can be made: the service keeps them. */
  get aiManagerController(): PrototypeMaker | undefined {
    if (!this.EDITOR || qz_main.FILEMODE) return undefined;
    return {
      makePrototypeFromSelection: async (_selection, frames, { prompt = '' } = {}) =>
        (await import('../../powerups/prototype/make-prototype.ts')).makePrototype(this, frames, prompt),
    };
  },
} satisfies ThisType<EditorController>;
