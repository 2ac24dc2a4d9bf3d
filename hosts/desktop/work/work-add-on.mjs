// Vesk puts this file here while it is linked to the agent, which runs it whenever something happens in a session.
// It tells Vesk, and the agent what the user decided there. Without Vesk the agent goes on as if this weren't here.
import { readFileSync } from 'node:fs';
import { connect } from 'node:tls';

/** How long the agent waits to hear that Vesk is there, in ms. */
const longestAnswer = 1_000;

const goOn = () => process.exit(0);
process.once('uncaughtException', goOn);

const input = JSON.parse(readFileSync(0, 'utf8'));
const { port, key } = JSON.parse(readFileSync(new URL('endpoint.json', import.meta.url), 'utf8'));
const from = process.env.CLAUDE_CODE_ENTRYPOINT === 'claude-desktop' ? 'desktop' : 'terminal';
const news = { input, from, listens: process.argv[2] === 'listen' };

// Both sides must know the key. Another program that has got the port learns nothing, and has no say.
const vesk = connect({
  host: '127.0.0.1',
  port,
  ciphers: 'ECDHE-PSK-CHACHA20-POLY1305',
  maxVersion: 'TLSv1.2',
  checkServerIdentity: () => undefined,
  pskCallback: () => ({ psk: Buffer.from(key, 'hex'), identity: 'agent' }),
});
const alone = setTimeout(goOn, longestAnswer);
vesk.once('secureConnect', () => vesk.write(`${JSON.stringify(news)}\n`));
vesk.once('error', goOn);

// An empty line says at once that Vesk has heard. What the agent is to do comes later, if anything.
let heard = '';
vesk.setEncoding('utf8').on('data', (text) => {
  clearTimeout(alone);
  heard += text;
});
vesk.once('end', () => {
  if (heard.trim() === '') goOn();
  const { output = '', wish = '' } = JSON.parse(heard);
  process.stdout.write(output);
  process.stderr.write(wish);
  // Wakes an agent that waits for its user, and hands it the wish.
  process.exitCode = wish === '' ? 0 : 2;
  vesk.destroy();
});
