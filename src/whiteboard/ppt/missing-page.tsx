/*
 * Draws a centred notice with an icon and a line in Chinese or English. The language is judged
 * from the element, which isn't there at the first render, so the ref is kept in state and its
 * arrival renders again.
 */
import { ImageOff } from 'lucide-react';
import { useState, type CSSProperties } from 'react';
import { speaksChinese } from '../display/index';

const PAGE: CSSProperties = {
  position: 'absolute',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 16,
  background: '#F4F4F8',
  color: '#677386',
  font: '22px/1.4 system-ui, sans-serif',
};

/** Stands for a slide that can't be had. It fills its positioned parent. */
export function MissingPage() {
  const [element, setElement] = useState<HTMLElement | null>(null);
  return (
    <div ref={setElement} role="status" style={PAGE}>
      <ImageOff size={56} strokeWidth={1.25} aria-hidden />
      {speaksChinese(element) ? '此页无法加载' : "This slide can't be loaded"}
    </div>
  );
}
