/*
 * Offers devices in a `Select` under their labels, with `deviceId` as the value, so `onChange`
 * gets the id and not the device.
 */
import { Select } from '../inputs/Select';
import type { Device } from './device-props';

interface DeviceSelectProps {
  label: string;
  devices: Device[];
  deviceId?: string;
  onChange: (deviceId: string) => void;
}

export function DeviceSelect({ label, devices, deviceId, onChange }: DeviceSelectProps) {
  return (
    <Select
      aria-label={label}
      options={devices.map((device) => ({ label: device.label, value: device.deviceId }))}
      value={deviceId}
      onChange={onChange}
    />
  );
}
