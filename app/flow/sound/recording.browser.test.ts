import { expect, it, onTestFinished, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

import { playBuffer } from './note-voice';
import { startRecording } from './recording';
import { sleepWhenSilent, wakeSound } from './sleeping';
import { closeSound, makeSoundGraph, setFlowVolume, type SoundGraph } from './sound-graph';
import { sineBuffer } from './test-graph';

async function startGraph(): Promise<SoundGraph> {
  // The output only runs after a gesture.
  await userEvent.click(document.body);
  const graph = makeSoundGraph({
    context: new AudioContext(),
    random: Math.random,
    isTouch: false,
  });
  onTestFinished(() => closeSound(graph));
  setFlowVolume(graph, 0);
  await wakeSound(graph);
  return graph;
}

const passed = (seconds: number) => new Promise((resolve) => setTimeout(resolve, seconds * 1000));

it('records what the song plays without holes, however loud Flow is', async () => {
  const graph = await startGraph();
  const recording = await startRecording(graph);
  await passed(0.3);
  const aside = new StereoPannerNode(graph.context, { pan: -1 });
  aside.connect(graph.master);
  playBuffer(graph, sineBuffer(0.5, 440), graph.context.currentTime, 1, 1, aside);
  // A busy page must not leave a hole.
  const busy = performance.now() + 400;
  while (performance.now() < busy);
  await passed(0.6);
  const seconds = recording.seconds();
  const file = await recording.end();
  if (!file) throw new Error('Nothing was recorded.');
  expect(await recording.end()).toBe(file);

  const heard = await graph.context.decodeAudioData(await file.arrayBuffer());
  expect(heard.numberOfChannels).toBe(2);
  expect(Math.abs(heard.duration - seconds)).toBeLessThan(0.1);
  const [left, right] = [heard.getChannelData(0), heard.getChannelData(1)];
  expect(right.every((value) => value === 0)).toBe(true);
  const isLoud = (value: number) => Math.abs(value) > 0.02;
  const [first, last] = [left.findIndex(isLoud), left.findLastIndex(isLoud)];
  expect((last - first) / heard.sampleRate).toBeCloseTo(0.5, 1);
  for (let frame = first; frame < last - 200; frame += 200) {
    expect(left.subarray(frame, frame + 200).some(isLoud)).toBe(true);
  }
});

it('sleeps once all has faded, but not while it records', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const graph = await startGraph();
  const stateLater = () => {
    vi.advanceTimersByTime(5000);
    return graph.context.state;
  };
  const recording = await startRecording(graph);
  sleepWhenSilent(graph);
  await passed(0.1);
  expect(stateLater()).toBe('running');
  expect(await recording.end()).not.toBeNull();

  playBuffer(graph, sineBuffer(0.5, 440), 0, 1, 1, graph.master);
  await passed(0.1);
  expect(stateLater()).toBe('running');
  await passed(0.2);
  expect(graph.context.state).toBe('running');
  await expect.poll(stateLater).toBe('suspended');
  await wakeSound(graph);
  expect(graph.context.state).toBe('running');
});
