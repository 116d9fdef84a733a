import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { Logo } from './Logo';

export interface HomeAboutProps extends Omit<ComponentProps<'div'>, 'children'> {
  version?: string;
  publishDate?: string;
  SDKVersion?: string;
  classroomVersion?: string;
  onLookPrivate?: () => unknown;
  onLookDeclare?: () => unknown;
  onRegiste?: () => unknown;
}

function Line({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="about-line">
      <span>{transI18n(`home-about.${label}`)}</span>
      {children}
    </div>
  );
}

interface LinkLineProps {
  label: string;
  text: string;
  onClick: () => unknown;
}

function LinkLine({ label, text, onClick }: LinkLineProps) {
  const [what, action] = [transI18n(`home-about.${label}`), transI18n(`home-about.${text}`)];
  return (
    <Line label={label}>
      <button
        type="button"
        className="about-link"
        aria-label={`${action}: ${what}`}
        onClick={() => onClick()}
      >
        {action}
        <Icon type="forward" size={16} />
      </button>
    </Line>
  );
}

const logged = (name: string) => () => console.log(name);

export function HomeAbout({
  version = '1.1.0',
  publishDate = '2021.02.22',
  SDKVersion = '3.3.0',
  classroomVersion = '1.0',
  onLookPrivate = logged('onLookPrivate'),
  onLookDeclare = logged('onLookDeclare'),
  onRegiste = logged('onRegiste'),
  className,
  ...rest
}: HomeAboutProps) {
  return (
    <div {...rest} className={classNames('home-about', className)}>
      <div className="about-header">
        <Logo size={40} />
        <div>
          <div className="about-product">{transI18n('home.header-left-title')}</div>
          <div className="about-version">Version: Tovra Classroom_{version}</div>
        </div>
      </div>
      <LinkLine label="privacy-policy" text="check" onClick={onLookPrivate} />
      <LinkLine label="product-disclaimer" text="check" onClick={onLookDeclare} />
      <LinkLine label="sign-up" text="register" onClick={onRegiste} />
      <Line label="version-time">{publishDate}</Line>
      <Line label="sdk-version">Ver {SDKVersion}</Line>
      <Line label="classroom-version">Ver {classroomVersion}</Line>
    </div>
  );
}
