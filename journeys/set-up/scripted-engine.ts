import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';

import { buzz } from './scripted-voice';

const sound = buzz(1).toString('base64');
const speaker = (id: number, name: string, styles: readonly string[]) => ({
  speaker: {
    name,
    speaker_uuid: `speaker ${id}`,
    styles: styles.map((style, at) => ({ id: id + at, name: style })),
  },
  speaker_info: { style_infos: styles.map((_, at) => ({ id: id + at, voice_samples: [sound] })) },
});
const models = {
  aoi: {
    manifest: {
      name: '아오이 꾸러미',
      version: '1.2.0',
      license: '# ACML 1.0',
      creators: ['하늘소리 (Sora) <sora@example.com>'],
    },
    speakers: [speaker(10, '아오이', ['ノーマル', '기쁨', '속삭임'])],
  },
  sea: {
    manifest: { name: '밤바다 낭독회', version: '0.9.1', license: 'ACML-NC 1.0', creators: [] },
    speakers: [speaker(20, '하루카', ['ノーマル', '차분']), speaker(30, '나기', ['ノーマル'])],
  },
};

/**
 * Writes a program that answers like the engine with the Japanese voices, for `VESK_AIVIS`. Returns how to learn
 * what it was started with and asked for.
 */
export async function installScriptedEngine(place: string): Promise<() => Promise<string[]>> {
  const log = `${place}-log`;
  await mkdir(dirname(place), { recursive: true });
  await writeFile(log, '');
  const facts = JSON.stringify({ log, models, sound });
  const text = `#!${process.execPath}\nconst facts = ${facts};\n${program}`;
  await writeFile(place, text, { mode: 0o755 });
  return async () => (await readFile(log, 'utf8')).trimEnd().split('\n');
}

const program = `
const { appendFileSync } = require('node:fs');
const { createServer } = require('node:http');
const options = process.argv.slice(2);
const note = (line) => appendFileSync(facts.log, line + '\\n');
process.once('SIGTERM', () => {
  note('ended');
  process.exit();
});
note(options.filter((option) => !/^\\d+$/.test(option)).join(' '));
createServer((request, response) => {
  let body = '';
  request.on('data', (part) => (body += part));
  request.on('end', () => {
    const { pathname, searchParams } = new URL(request.url, 'http://engine');
    if (pathname !== '/version') note([request.method, pathname, ...searchParams.values(), body].join(' '));
    const answers = {
      '/version': () => '1.1.0',
      '/aivm_models': () => facts.models,
      '/audio_query': () => ({ accent_phrases: [] }),
      '/initialize_speaker': () => null,
    };
    const [, removed] = /^\\/aivm_models\\/(.+)\\/uninstall$/.exec(pathname) ?? [];
    if (removed) delete facts.models[removed];
    if (pathname === '/synthesis') response.end(Buffer.from(facts.sound, 'base64'));
    else if (removed) response.writeHead(204).end();
    else if (answers[pathname]) response.end(JSON.stringify(answers[pathname]()));
    else response.writeHead(500).end();
  });
}).listen(Number(options[options.indexOf('--port') + 1]), '127.0.0.1');
`;
