import { expect, test } from 'vitest';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

test('the service shows an outside address before it is followed, says that it has not judged it, and offers only one of the web', async () => {
  const app = await startApplication();
  const { editor: browser } = await openProject(app);
  const service = await app.serviceUrl();
  const show = (address: string) => browser.goto(new URL(`safeurlcheck.jsp?url=${encodeURIComponent(address)}`, service).href);

  await show('https://example.com/?a=1&b=2');
  await browser.getByText('has not checked').waitFor();
  expect(await browser.getByRole('link', { name: 'Continue to example.com' }).getAttribute('href')).toBe('https://example.com/?a=1&b=2');

  await show('javascript:<img src=x>');
  await browser.getByText('javascript:<img src=x>').waitFor();
  expect(await browser.getByRole('link').count()).toBe(0);
});
