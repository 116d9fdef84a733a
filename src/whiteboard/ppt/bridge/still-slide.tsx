import { useEffect, useState } from 'react';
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
  useEffect(() => void dynamicPpt.loader.load(url).then(setSlide, () => setFailed(true)), [dynamicPpt, url]);
  return (
    <Sheet size={size} data={slide?.data}>
      {slide && <StillSlide slide={slide} pptState={dynamicPpt.getPptState()} />}
      {hasFailed && <MissingPage />}
    </Sheet>
  );
}
