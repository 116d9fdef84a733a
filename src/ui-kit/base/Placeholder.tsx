import type { ComponentProps } from 'react';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { pictures } from './pictures';

export interface PlaceholderProps extends ComponentProps<'div'> {
  placeholderDesc?: string;
  placeholderType?: keyof typeof pictures;
  backgroundColor?: string;
}

/** Fills a place where a list would stand. */
export function Placeholder({
  placeholderDesc = '',
  placeholderType = 'emptyHistory',
  backgroundColor = '#fff',
  className,
  style,
  ...rest
}: PlaceholderProps) {
  const { drawing, ...size } = pictures[placeholderType];
  return (
    <div {...rest} className={classNames('placeholder', className)} style={{ backgroundColor, ...style }}>
      <div
        role="img"
        aria-label={transI18n('placeholder.empty')}
        className="placeholder-picture"
        style={size}
      >
        {drawing}
      </div>
      {placeholderDesc && <div className="placeholder-desc">{placeholderDesc}</div>}
    </div>
  );
}
