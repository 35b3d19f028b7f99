import type { IconName } from '#common/icons.ts';
import { announce } from '#common/widgets/announce.ts';
import type { Command } from '#common/widgets/command.ts';
import type { AlignmentLine } from './aligning.ts';

/** Aligns several things. */
export interface Aligner {
  align(line: AlignmentLine): void;
  distribute(axis: 'x' | 'y'): void;
}

/** The commands that put a selection in line, here and on the canvas. Only three or more things can have equal gaps. */
export function alignCommands<Subject>(
  alignerOf: (subject: Subject) => Aligner,
  hasNoGaps: (subject: Subject) => boolean,
  isOffered: (subject: Subject) => boolean = () => true,
) {
  const align = (line: AlignmentLine, label: string, icon: IconName) => ({
    label,
    icon,
    isOffered,
    run(subject: Subject) {
      alignerOf(subject).align(line);
      announce(`Aligned to the ${line}`);
    },
  });
  const distribute = (axis: 'x' | 'y', label: string, icon: IconName) => ({
    label,
    icon,
    isOffered,
    isIdle: hasNoGaps,
    run(subject: Subject) {
      alignerOf(subject).distribute(axis);
      announce(`Distributed ${axis === 'x' ? 'horizontally' : 'vertically'}`);
    },
  });
  return {
    alignLeft: align('left', 'Align Left', 'layout-align-left'),
    alignCenter: align('center', 'Align Center', 'layout-align-center'),
    alignRight: align('right', 'Align Right', 'layout-align-right'),
    alignTop: align('top', 'Align Top', 'layout-align-top'),
    alignMiddle: align('middle', 'Align Middle', 'layout-align-middle'),
    alignBottom: align('bottom', 'Align Bottom', 'layout-align-bottom'),
    distributeAcross: distribute('x', 'Distribute Horizontally', 'layout-distribute-vertical'),
    distributeDown: distribute('y', 'Distribute Vertically', 'layout-distribute-horizontal'),
  } satisfies Readonly<Record<string, Command<Subject>>>;
}

/** The commands that align, in the order of menus. */
export const alignOrder = [
  'alignLeft',
  'alignCenter',
  'alignRight',
  'alignTop',
  'alignMiddle',
  'alignBottom',
  'line',
  'distributeAcross',
  'distributeDown',
] as const;
