import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { startProgram } from './start-program.ts';

/** The built application with somebody signed in. */
export async function startSignedIn() {
  const program = await startProgram();
  const { page, service } = program;
  const { origin } = new URL(page.url());
  const user = await service.signUp('ada@example.com');
  await page.evaluate((user) => Reflect.get(globalThis, 'shell').keepLogin(user, false), { ...user });

  /** The address at which an editor shows a project to this reader. Its key opens one window only. */
  const addressOf = async (path: string, project: string, more = '', reader = user): Promise<string> => {
    const key = crypto.randomUUID();
    await service.manager<QZ_Authentication>('QZ_Authentication').addSecureKeyHash(reader, key, crypto.randomUUID());
    return `${origin}/${path}.html?project=${project}&company=${user.company}&publicid=${key}${more}`;
  };
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  /** A board of one page with these components, in a workspace if one is named. */
  const addBoard = async (id: string, components: string, spaceId?: string): Promise<void> => {
    const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
    await projects.create(user, { id, title: id, projectType: 'uidrawing', drawingType: 'mindcove', data, spaceId });
    await projects.savePage(user, { eid: 'first', name: 'First', projectid: id, data: components });
  };
  return { ...program, user, projects, addBoard, addressOf };
}
