import { minute } from '~/base/durations';
import { errorText } from '~/base/error-text';
import { fieldsOf, jsonIn } from '~/base/fields';
import { feedProtocol } from '~/base/sync-protocol';

import { servantById } from '../people/servants-file';
import { isAnswering } from '../talk/answering';
import { say } from '../talk/chat-turn';
import { linesOf } from '../talk/talk-lines';
import { mostLetters, relayLinesOf } from './relay-lines';

const pingEvery = 30_000;
const pongWithin = 10_000;
const firstDelay = 2_000;
const longestDelay = 5 * minute;

let follow: ((isSignedIn: boolean) => void) | undefined;

/**
 * Lets the user's phones talk with the servants of this window, as long as it lives. Returns how to tell it whether
 * somebody is signed in: only then there is somebody to connect with.
 */
export const startRelayHost = () => (follow ??= keepConnected());

function keepConnected(): (isSignedIn: boolean) => void {
  let isWanted = false;
  let socket: WebSocket | undefined;
  let delay = firstDelay;
  let waiting: ReturnType<typeof setTimeout> | undefined;

  const connectLater = () => {
    socket = undefined;
    waiting = setTimeout(connect, delay);
    delay = Math.min(longestDelay, delay * 2);
  };
  const connect = () => {
    if (!isWanted) return;
    try {
      const address = `${location.origin.replace(/^http/, 'ws')}/api/servant/host`;
      const opened = new WebSocket(address, feedProtocol);
      socket = opened;
      opened.addEventListener('open', () => {
        delay = firstDelay;
      });
      opened.addEventListener('error', () => opened.close());
      opened.addEventListener('close', connectLater);
      closeWhenSilent(opened);
      answerRequests(opened);
    } catch {
      connectLater();
    }
  };
  const connectNow = () => {
    if (socket) return;
    clearTimeout(waiting);
    delay = firstDelay;
    connect();
  };
  window.addEventListener('online', connectNow);
  return (isSignedIn) => {
    isWanted = isSignedIn;
    connectNow();
  };
}

/** A site that is gone, or a network that is another one, doesn't always close the socket. */
function closeWhenSilent(socket: WebSocket): void {
  let silence: ReturnType<typeof setTimeout> | undefined;
  const pings = setInterval(() => {
    if (socket.readyState !== WebSocket.OPEN) return;
    socket.send('ping');
    silence ??= setTimeout(() => socket.close(), pongWithin);
  }, pingEvery);
  const hear = () => {
    clearTimeout(silence);
    silence = undefined;
  };
  socket.addEventListener('message', ({ data }) => data === 'pong' && hear());
  socket.addEventListener('close', () => {
    clearInterval(pings);
    hear();
  });
}

function answerRequests(socket: WebSocket): void {
  // Sending through a closed socket does nothing.
  const tell = (message: Readonly<Record<string, unknown>>) => socket.send(JSON.stringify(message));
  socket.addEventListener('message', ({ data }) => {
    const { id, servant, type, text } = fieldsOf(jsonIn(String(data)));
    if (typeof id !== 'string' || typeof servant !== 'string') return;
    tell({ type: 'ack', id });
    if (type === 'lines') tell({ type: 'answer', id, lines: relayLinesOf(servant) });
    else if (type !== 'ask' || typeof text !== 'string') {
      tell({ type: 'fail', id, error: '모르는 부탁이에요.' });
    } else {
      answerPhone(servant, text)
        .then((reply) => tell({ type: 'answer', id, text: reply, lines: relayLinesOf(servant) }))
        .catch((error: unknown) =>
          tell({ type: 'fail', id, error: errorText(error) || noAnswerText }),
        );
    }
  });
}

const noAnswerText = '답을 받지 못했어요.';

/** One turn of the talk for somebody at their phone. Resolves to the servant's reply. */
async function answerPhone(servantId: string, text: string): Promise<string> {
  const servant = servantById(servantId);
  if (!servant) throw new Error('그 서번트가 PC 에 없어요.');
  if (isAnswering(servantId)) {
    throw new Error('지금 다른 말에 답하는 중이에요. 조금 뒤에 다시 보내 주세요.');
  }
  const older = new Set(linesOf(servantId).map(({ id }) => id));
  await say(servant, text.slice(0, mostLetters), { via: 'phone' });
  const reply = linesOf(servantId).findLast(
    ({ id, role, aside }) => role === 'servant' && !aside && !older.has(id),
  );
  if (!reply || reply.status === 'failed') throw new Error(reply?.error || noAnswerText);
  return reply.text;
}
