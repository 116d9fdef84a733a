import { transI18n } from '../i18n/translator';
import { Icon, type IconProps, type IconType } from '../icon/Icon';

export interface NetworkMonitor {
  /** Per cent. */
  cpuUsage: number;
  /** Milliseconds. Like the loss, absent while nothing can be measured. */
  networkLatency?: number;
  /** "excellent", "good", "bad" or "unknown": also the keys of their texts. */
  networkQuality: string;
  /** Per cent. */
  packetLostRate?: number;
}

const SIGNALS: Record<string, IconType> = {
  excellent: 'good-signal',
  good: 'normal-signal',
  bad: 'bad-signal',
  unknown: 'unknown-signal',
};

/** Nothing for any other word. */
export function SignalIcon({ quality, ...rest }: { quality: string } & Omit<IconProps, 'type'>) {
  const type = SIGNALS[quality];
  return type && <Icon {...rest} type={type} fillsBox />;
}

const measured = (value: number | undefined, unit: string) =>
  value === undefined ? '--' : `${value}${unit}`;

function Figure({ label, children }: { label: string; children: string }) {
  return (
    <span className="signal-figure">
      {transI18n(label)}:&nbsp;
      <strong>{children}</strong>
    </span>
  );
}

interface SignalPanelProps {
  monitor: NetworkMonitor;
  isNative: boolean;
}

export function SignalPanel({ monitor, isNative }: SignalPanelProps) {
  const { cpuUsage, networkLatency, networkQuality, packetLostRate } = monitor;
  return (
    <div className="signal-panel">
      <Figure label="signal.delay">{measured(networkLatency, 'ms')}</Figure>
      <Figure label="signal.lose">{measured(packetLostRate, '%')}</Figure>
      <Figure label="signal.status">{transI18n(`signal.${networkQuality}`)}</Figure>
      {isNative && <Figure label="signal.CPU">{`${cpuUsage}%`}</Figure>}
    </div>
  );
}
