import type { ComponentProps, ReactNode } from 'react';
import { IconButton } from '../base/IconButton';
import { Progress } from '../base/Progress';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon, type IconType } from '../icon/Icon';
import { IconBox } from '../icon/IconBox';

export interface UploadItem {
  /** "format-" and the kind of the file. */
  iconType: IconType;
  fileName: string;
  fileSize: string;
  /** It is stored and now being converted. */
  uploadComplete: boolean;
  /** Per cent. */
  currentProgress: number;
}

export interface LoadingProps extends Omit<ComponentProps<'div'>, 'onClick'> {
  hasLoadingGif?: boolean;
  loadingText?: string;
  hasProgress?: boolean;
  /** Per cent. */
  currentProgress?: number;
  uploadItemList?: UploadItem[];
  footer?: ReactNode[];
  /** The delete control of a row of the list was clicked; the index is a text. */
  onClick?: (index: string, action: 'delete') => void;
}

export function Loading({
  hasLoadingGif = true,
  loadingText = '',
  hasProgress = false,
  currentProgress = 50,
  uploadItemList = [],
  footer = [],
  onClick,
  className,
  ...rest
}: LoadingProps) {
  return (
    <div {...rest} className={classNames('loading', className)}>
      {hasLoadingGif && <Icon type="loading" size={60} />}
      {loadingText && <div className="loading-text">{loadingText}</div>}
      {hasProgress && (
        <div className="loading-progress">
          <Progress width={160} type="download" progress={currentProgress} />
          {currentProgress}%
        </div>
      )}
      {uploadItemList.map((item, index) => (
        <UploadRow key={index} item={item} onDelete={() => onClick?.(String(index), 'delete')} />
      ))}
      {footer.length > 0 && <div className="loading-footer">{footer}</div>}
    </div>
  );
}

function UploadRow({ item, onDelete }: { item: UploadItem; onDelete: () => void }) {
  return (
    <div className="upload-item">
      <IconBox iconType={item.iconType.replace('format-', '')} />
      <span className="upload-name" title={item.fileName}>
        {item.fileName}
      </span>
      <span className="upload-size">{item.fileSize}</span>
      <span className="upload-state">{item.uploadComplete ? <Converting /> : <Uploading {...item} />}</span>
      <IconButton icon={<Icon type="delete" />} label={transI18n('cloud.delete')} onClick={onDelete} />
    </div>
  );
}

const Converting = () => (
  <>
    <Icon type="loading" size={20} />
    {transI18n('whiteboard.converting')}
  </>
);

const Uploading = ({ currentProgress }: Pick<UploadItem, 'currentProgress'>) => (
  <>
    <Progress width={60} type="download" progress={currentProgress} />
    <span className="upload-percent">{currentProgress}%</span>
  </>
);
