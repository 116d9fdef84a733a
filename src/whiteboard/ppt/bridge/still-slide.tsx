import { useEffect, useState } from 'react';
import { untilItComes } from '../../../base/missing-files';
import { MissingPage } from '../missing-page';
import { RenderMode, type PptState, type SlideStateAdapter } from '../slide/ppt-state';
import type { DynamicComponentProps } from './dynamic-component';
import { Sheet } from './sheet';
import type { LoadedSlide } from './slide-loader';

const NO_HOST: SlideStateAdapter = { setState() {} };

/** A slide at the steps of the record, in which nothing moves, plays or writes. */
export function StillSlide({ slide, pptState }: { slide: LoadedSlide; pptState: PptState | undefined }) {
  const { Slide, data } = slide;
  return <Slide data={data} pptState={pptState} stateAdapter={NO_HOST} renderMode={RenderMode.Preview} />;
}

/** A slide in a small picture of its page. The bridge doesn't know of it, so it takes no step. */
export function SlidePreview({ url: given, size, dynamicPpt }: DynamicComponentProps) {
  const [url] = useState(given);
  const [slide, setSlide] = useState<LoadedSlide>();
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    const gone = new AbortController();
    const load = () =>
      dynamicPpt.loader.load(url).catch((error: unknown) => {
        setFailed(true);
        throw error;
      });
    void untilItComes(load, gone.signal).then(setSlide);
    return () => gone.abort();
  }, [dynamicPpt, url]);
  return (
    <Sheet size={size} data={slide?.data}>
      {slide ? (
        <StillSlide slide={slide} pptState={dynamicPpt.getPptState()} />
      ) : (
        hasFailed && <MissingPage />
      )}
    </Sheet>
  );
}
