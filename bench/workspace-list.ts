/*
 * Starts a program, signs up one user and fills one space with projects, then times a single call
 * that lists that space. The service stays up for all runs and is ended by tearDown.
 */
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { noticed } from './support/long-tasks.ts';
import { startProgram } from './support/start-program.ts';

const { service, end } = await startProgram();
const user = await service.signUp('ada@example.com');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
// The space comes first, since the projects below name it as their spaceId.
await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Research', title: 'Research' }, user);
const project = { projectType: 'uidrawing', drawingType: 'wireframe', spaceId: 'Research' };
// Each project is awaited before the next, so they are created in order, with ids from p0 on.
for (let index = 0; index < amount(2000, 20); index++)
  await projects.create(user, { ...project, id: `p${index}`, title: `Project ${index}` });

/** Listing a workspace of 2,000 projects: meanwhile the service answers nobody else. It takes 70 to 100 ms. */
export default {
  limit: 1.1,
  ours: () => elapsed(() => service.manager<QZ_DerezManager>('QZ_DerezManager').getAtelionData(user, 'Research', false)),
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
