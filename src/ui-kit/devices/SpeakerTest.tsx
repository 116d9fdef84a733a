import { Button } from '../base/Button';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { useSpeakerTest } from './useSpeakerTest';
import { VolumeBar } from './VolumeBar';

export function SpeakerTest({ url }: { url?: string }) {
  const test = useSpeakerTest(url);
  return (
    <div className="device-level">
      <Icon type="speaker" size={20} />
      <VolumeBar maxLength={33} currentVolume={test.level} />
      <Button type="secondary" disabled={test.isPlaying} onClick={test.start}>
        {transI18n('media.test_speaker')}
      </Button>
    </div>
  );
}
