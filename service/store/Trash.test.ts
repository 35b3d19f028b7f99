import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { startTestService } from '../startTestService.ts';
import { Trash } from './Trash.ts';

afterEach(() => vi.useRealTimers());

test('the trash is emptied after thirty days on which the service ran, whatever the clock says at one of them', async () => {
  const service = await startTestService();
  onTestFinished(service.close);
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'plan', title: 'Plan', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.moveToTrashCan(ada, ada.company, 'plan');
  const now = Date.now();
  const isLeftAfter = (days: number) => {
    vi.setSystemTime(now + days * 86_400_000);
    service.inside.use(Trash).deleteExpired();
    return service.inside.database.get('SELECT 1 FROM projects') !== undefined;
  };
  expect(isLeftAfter(365)).toBe(true);
  for (let day = 1; day < 28; day++) expect(isLeftAfter(day)).toBe(true);
  expect([isLeftAfter(60), isLeftAfter(61)]).toEqual([true, false]);
});
