import type { WindowCalls } from '#contract/ai/hands.ts';
import { servedNames, thingOf } from '#contract/ai/things.ts';
import type { WantedItem } from '#editor/generating/batch/ask-for.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { BoardActions } from '../assistant/BoardActions.ts';
import type { PersonaChat } from './PersonaChat.ts';

/** The kinds that a server draws or plays. It follows no instructions: what a persona minds when it writes would be seen in the picture. */
const served: readonly (string | undefined)[] = servedNames.map((name) => thingOf(name).comp);

/** Carries out on the board what a persona does. Its proposal has been accepted, so nobody is asked again. */
export class PersonaActions extends BoardActions<PersonaChat> {
  protected override get calls() {
    return {
      ...super.calls,
      create: ({ title, items, canDraw: _, ...material }: WindowCalls['create'], signal: AbortSignal) =>
        this.create(
          items.map((item: WantedItem) => ({
            ...item,
            ...material,
            ...(served.includes(thingOf(item.kind).comp) && { instructions: '' }),
            withPictures: item.withPictures === true && this.assistant.mayDraw,
          })),
          signal,
          title || undefined,
        ),
      show: ({ components }: WindowCalls['show']) => {
        this.assistant.showFound(components);
        return undefined;
      },
    };
  }

  /** The conversation stands on the board, so it always shows. */
  protected override get isSeen(): boolean {
    return true;
  }

  protected override noteMade(made: readonly QZ_Component[], titles?: readonly string[]): void {
    this.assistant.notePlaced(made, titles);
  }
}
