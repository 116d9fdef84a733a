import { useEffect, useState, type ComponentProps } from 'react';
import { MissingFile } from '../../../../base/missing-files';

/** An element whose file has failed won't ask for the same address again, so a new one takes its place. */
function useTries() {
  const [tries, setTries] = useState(0);
  const [file] = useState(() => new MissingFile(() => setTries((count) => count + 1)));
  useEffect(() => () => file.forget(), [file]);
  return [tries, { onLoad: () => file.forget(), onError: () => file.failed() }] as const;
}

/** The address may be another one each time. */
type Address = { address: () => string };

/** A picture that is asked for until it comes. */
export function HtmlPicture({ address, ...rest }: Address & ComponentProps<'img'>) {
  const [tries, listeners] = useTries();
  return <img key={tries} src={address()} alt="" {...listeners} {...rest} />;
}

/** The same inside an SVG. */
export function SvgPicture({ address, ...rest }: Address & ComponentProps<'image'>) {
  const [tries, listeners] = useTries();
  return <image key={tries} href={address()} preserveAspectRatio="none" {...listeners} {...rest} />;
}
