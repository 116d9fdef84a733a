import { Emitter } from '../../base/emitter';
import type { NativeEngine } from '../media/desktop/engine';

/** A native engine that notes its calls and answers 0, or what `results` has under the call's name. */
export class FakeEngine {
  readonly events = new Emitter<Record<string, unknown[]>>();
  readonly calls: [name: string, ...values: unknown[]][] = [];
  readonly results: Record<string, unknown> = {};
  readonly engine = this.recorder('') as NativeEngine;

  get names(): string[] {
    return this.calls.map(([name]) => name);
  }

  private recorder(prefix: string): object {
    const member = (name: string): unknown => {
      if (['on', 'off', 'removeAllListeners'].includes(name))
        return this.events[name as 'on'].bind(this.events);
      if (name.endsWith('DeviceManager')) return this.recorder(`${name}.`);
      if (name === 'devicesListed') return undefined;
      return (...values: unknown[]) => {
        this.calls.push([prefix + name, ...values]);
        return this.results[prefix + name] ?? 0;
      };
    };
    return new Proxy({}, { get: (_target, name) => member(String(name)) });
  }
}
