import { useEffect, useState } from 'react';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { Size } from '../../../contract';
import type { BackgroundImage } from '../../../sync/model/index';
import { CNode, type HtmlRendererProps } from '../../engine/index';
import { RETRIES_MS } from '../pictures';

/** Asks again for a picture that didn't come; the address may be another one then. */
function PatientImage({ address, ...size }: Size & { address: () => string }) {
  const [isMissing, setMissing] = useState(false);
  const [tries, setTries] = useState(0);
  useEffect(() => {
    const wait = RETRIES_MS[tries];
    if (!isMissing || wait === undefined) return undefined;
    const timer = setTimeout(() => {
      setMissing(false);
      setTries(tries + 1);
    }, wait);
    return () => clearTimeout(timer);
  }, [isMissing, tries]);
  return <img key={tries} src={address()} {...size} alt="" onError={() => setMissing(true)} />;
}

const landscape = ({ width, height }: Size): Size => ({
  width: Math.max(width, height),
  height: Math.min(width, height),
});

/** A slide that is a picture. */
export function BackgroundImageComponent({ payload, context, cnode, size }: HtmlRendererProps) {
  const background = payload as BackgroundImage;
  if (!isPilvoWrappedObjectAccessible(background)) return null;
  return (
    <CNode context={cnode}>
      <PatientImage
        key={background.src}
        address={() => context.convertIdToUrl(background.src)}
        {...(context.forcePPTLandscape ? landscape(size) : size)}
      />
    </CNode>
  );
}
