/*
 * Renders a constant signal through one gain node into three channels and checks that cutting one
 * leaves the other two sounding.
 */
import { expect, test } from 'vitest';
import { rememberDestinations } from './single-disconnect';

test('a node that can only cut all its connections keeps the others', async () => {
  const context = new OfflineAudioContext(3, 128, 48_000);
  const merger = context.createChannelMerger(3);
  merger.connect(context.destination);
  const source = context.createConstantSource();
  const node = context.createGain();
  // Old Safari ignores whatever it is given.
  const disconnect = node.disconnect.bind(node) as () => void;
  // Replaced before rememberDestinations binds it, so the wrapper works on a disconnect that drops
  // its argument.
  node.disconnect = () => disconnect();
  rememberDestinations(node);
  source.connect(node);
  const outputs = [0, 1, 2].map((channel) => {
    const output = context.createGain();
    output.connect(merger, 0, channel);
    // Runs the wrapped connect, which records each output so that it can be joined again.
    node.connect(output);
    return output as AudioNode;
  });
  node.disconnect(outputs[1] as AudioNode);
  source.start();
  const sound = await context.startRendering();
  expect([0, 1, 2].map((channel) => sound.getChannelData(channel)[64])).toEqual([1, 0, 1]);
});
