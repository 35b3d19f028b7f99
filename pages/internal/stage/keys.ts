import { keyName } from '#common/utils/key-name.ts';
import { keyTable } from '#common/widgets/command.ts';
import { nudgeCommands } from './Nudge.ts';
import type { Stage } from './Stage.ts';
import { stageCommands } from './stage-commands.ts';

type Keys = Readonly<Record<string, (stage: Stage) => unknown>>;

/** The keys of a stage: those of its commands, and those that move about. The others go on to the window. */
export const stageKeys: Keys = {
  Escape: (stage) => leave(stage),
  Enter: (stage) => open(stage),
  ...keyTable(nudgeCommands(nudge)),
  'Alt+ArrowRight': ({ commands }) => commands.selectNext(1),
  'Alt+ArrowLeft': ({ commands }) => commands.selectNext(-1),
  'Alt+Shift+ArrowRight': ({ commands }) => commands.selectNextToo(1),
  'Alt+Shift+ArrowLeft': ({ commands }) => commands.selectNextToo(-1),
  'Ctrl+l': ({ commands }) => commands.setFlag('locked', true),
  ...keyTable<Stage>(Object.values(stageCommands)),
};

export function followKeys<Document>(stage: Stage<Document>): void {
  const options = { signal: stage.lifetime };
  const press = (event: KeyboardEvent) => {
    const name = keyName(event);
    const use: ((stage: never) => unknown) | undefined = stageKeys[name] ?? stage.scene.keys?.[name];
    if (!use || stage.writing.id !== undefined) return;
    event.preventDefault();
    event.stopPropagation();
    use(stage as never);
  };
  // Before the component, which takes Escape for the way out.
  const hear = (event: KeyboardEvent) => event.target === stage.element && press(event);
  stage.element.addEventListener('keydown', hear, { ...options, capture: true });
  // A button that was clicked gives the keys back with the next one. When it has gone, nothing has them.
  const takeOver = (event: KeyboardEvent) => {
    const { target, defaultPrevented } = event;
    const isGivenBack =
      target instanceof HTMLButtonElement && !target.closest('[popover], dialog') && document.activeElement === stage.element;
    // While something in a dialog is being done, its buttons rest and nothing there has the keys either.
    if (defaultPrevented || !(isGivenBack || target === document.body) || document.querySelector(':modal')) return;
    stage.focus();
    press(event);
  };
  addEventListener('keydown', takeOver, options);
  for (const type of ['keyup', 'blur']) stage.element.addEventListener(type, () => stage.nudge.end(), options);
}

/** Moves the selection, unless the drawing has a use of its own for the arrow keys. */
function nudge(stage: Stage, x: number, y: number): void {
  const { selection, scene, mode } = stage;
  if (selection.movable.length === 0 || (!mode?.nudge && scene.step?.(selection.ids, x, y, stage))) return;
  const { stride = 1 } = scene;
  stage.nudge.move(x * stride, y * stride);
}

/** One step out: of the mode, of the group that is open, then of the selection, then of the drawing. */
function leave(stage: Stage<unknown>): void {
  const { selection, work } = stage;
  if (stage.endMode()) return;
  if (selection.openGroup !== undefined) selection.close();
  else if (selection.ids.length > 0) selection.select([]);
  else work.leave();
}

function open(stage: Stage<unknown>): void {
  const { selection, scene, mode } = stage;
  if (mode) {
    if (mode.confirm) mode.confirm();
    else stage.endMode();
    return;
  }
  const [thing] = selection.things;
  const [member] = thing?.isGroup ? scene.childrenOf(thing.id) : [];
  if (member) selection.select([member.id]);
  else if (thing) stage.open(thing.id);
  else stage.commands.selectNext(1);
}
