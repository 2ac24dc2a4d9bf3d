import { afterEach, expect, test, vi } from 'vitest';

import { hour } from '~/base/durations';

import { setSense } from '../senses/sense-switches';
import {
  markStoryUsed,
  parseStory,
  pickWorldStories,
  plainStoryText,
  refreshWorldFeed,
  storyText,
} from './world-feed';

afterEach(() => {
  vi.unstubAllGlobals();
  setSense('news', true);
});

test.each([
  ['Cats &amp; dogs<p>new <i>line</i>', 'Cats & dogs\nnew line'],
  ['&#x27;a&#39; &lt;b&gt; &quot;c&quot;', '\'a\' <b> "c"'],
  ['&amp;lt; stays', '&lt; stays'],
  ['&#x110000;&#99999999999999999999;x', 'x'],
  [' a \t b<p><p><p>c ', 'a b\n\nc'],
])('%j reads %j', (markup, text) => {
  expect(plainStoryText(markup)).toBe(text);
});

const item = { type: 'story', id: 7, title: 'Lighthouses', score: 3, descendants: 2 };

test('only what is a story is told', () => {
  expect(parseStory({ ...item, url: 'https://a.example/', text: '' })).toEqual({
    id: 7,
    title: 'Lighthouses',
    url: 'https://a.example/',
    score: 3,
    comments: 2,
  });
  expect(parseStory({ ...item, url: 'javascript:1', text: 'Hi' })).toMatchObject({
    url: expect.stringMatching(/^https:.*\/item\?id=7$/),
    text: 'Hi',
  });
  const others = [{ type: 'job' }, { dead: true }, { deleted: true }, { title: ' ' }, { id: '7' }];
  expect(others.map((change) => parseStory({ ...item, ...change }))).toEqual(
    others.map(() => null),
  );
  expect(parseStory(null)).toBeNull();
});

test('stories are fetched now and then, and told once in three days', async () => {
  const now = Date.UTC(2030, 0);
  const request = vi.fn(async () =>
    Array.from({ length: 30 }, (_, at) => (at === 2 ? null : { ...item, id: at + 1 })),
  );
  vi.stubGlobal('veskServant', { request });
  setSense('news', false);
  await refreshWorldFeed(now);
  expect(request).not.toHaveBeenCalled();
  setSense('news', true);
  await refreshWorldFeed(now);
  await refreshWorldFeed(now + 0.4 * hour);
  expect(request).toHaveBeenCalledOnce();

  const keys = [9, 1, 8, 2, 7, 3, 6, 4, 5, ...Array.from({ length: 6 }, () => 10)];
  const draw = (at: number) => {
    const left = keys.map((key) => key / 10);
    return pickWorldStories(at, () => left.shift() ?? 1).map(({ id }) => id);
  };
  expect(draw(now)).toEqual([2, 5, 7, 9, 10]);
  const [story] = pickWorldStories(now, () => 0.5);
  if (!story) throw new Error();
  markStoryUsed(story, now);
  const isOffered = (at: number) => pickWorldStories(at, () => 0).some(({ id }) => id === story.id);
  expect([isOffered(now + 71 * hour), isOffered(now + 72 * hour)]).toEqual([false, true]);
  expect(await storyText(story)).toBeNull();
  expect(await storyText({ ...story, text: 'Hi' })).toBe('Hi');
});
