import { afterEach, expect, test } from 'vitest';
import { QZ_Global } from './QZ_Global.ts';
import { shared } from './shell.ts';

const { service } = shared;
afterEach(() => {
  Object.assign(shared, { service });
});

const at = (url: string) => {
  Object.assign(shared, { service: { url } });
  const { serverURL, getAppDomain, getS3URL, getS3Bucket, sitemapURL, mcpServerURL } = QZ_Global;
  return [serverURL, getAppDomain, getS3URL, getS3Bucket, sitemapURL, mcpServerURL].map((read) => read());
};

test('every address follows the address of the service', () => {
  expect(at('http://localhost:4000/')).toEqual([
    'http://localhost:4000/',
    'http://localhost:4000',
    'http://localhost:4000/files/',
    'test-assets.quazel.example',
    'http://localhost:8080/Quazel-SiteMap/',
    `http://${location.hostname}:3001/`,
  ]);
  expect(at('https://quazel.example/')).toEqual([
    'https://quazel.example/',
    'https://quazel.example',
    'https://quazel.example/files/',
    'test-assets.quazel.example',
    'https://quazel.example/sitemap/',
    'https://quazel.example/',
  ]);
});

test('hosts that are set apart keep their form, and the others follow them', () => {
  const hosts = { api: 'https://api.example/v1/', assets: 'https://store.example/', sitemap: 'https://maps.example/' };
  Object.assign(shared, { service: { url: 'https://quazel.example/', hosts } });
  const { getNodeServerURL, getS3URL, getS3Bucket, cdnURL, sitemapURL, websiteURL } = QZ_Global;
  expect([getNodeServerURL, getS3URL, getS3Bucket, cdnURL, sitemapURL, websiteURL].map((read) => read())).toEqual([
    'https://api.example/v1',
    'https://store.example/',
    'assets.quazel.example',
    'https://store.example/',
    'https://maps.example/',
    'https://quazel.example/',
  ]);
});

test('the harmless error of the rich-text editor stays out of the console, others do not', () => {
  const reaches = (message: string) => dispatchEvent(new ErrorEvent('error', { message, cancelable: true }));
  expect([reaches('Uncaught TypeError: onBeforeCommand'), reaches('other')]).toEqual([false, true]);
});
