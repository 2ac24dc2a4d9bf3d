import { spawnSync } from 'node:child_process';

import { root } from './prepare.mjs';

/**
 * Writes into the page which build it is: how many revisions led to it, the last one's hash and the day.
 * @returns {import('vite').Plugin}
 */
export function buildRecord() {
  return {
    name: 'vesk-build-record',
    transformIndexHtml() {
      const record = {
        build: askGit('rev-list --count HEAD'),
        hash: askGit('rev-parse HEAD'),
        date: new Date().toLocaleDateString('sv').replaceAll('-', '.'),
      };
      const children = `globalThis.VESK_BUILD = ${JSON.stringify(record)};`;
      return [{ tag: 'script', children, injectTo: 'head-prepend' }];
    },
  };
}

/**
 * @param {string} question
 * @returns {string} nothing where the sources came without their history
 */
function askGit(question) {
  const { status, stdout } = spawnSync('git', question.split(' '), { cwd: root, encoding: 'utf8' });
  return status === 0 ? stdout.trim() : '';
}
