import type { ViewImplement } from './view';
import type { ViewStateOptions } from './view-options';
import type { ViewsHub } from './views-hub';

/** What an application gets of a displayer's views: further ones besides the main view. */
export class ViewsImplement {
  constructor(private readonly hub: ViewsHub) {}

  createView(state?: ViewStateOptions): ViewImplement {
    return this.hub.createView(state);
  }

  get views(): readonly ViewImplement[] {
    const views: ViewImplement[] = [];
    this.hub.forEach((view) => views.push(view));
    return views;
  }
}
