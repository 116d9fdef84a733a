import { answerWith, ApiTag, type ReportingClient } from './api-invoke';
import { reporter, type SdkEventReporter } from './event-reporter';

interface DecoratorOptions {
  report?: SdkEventReporter;
  /** What is reported in place of the arguments. A method that takes a secret needs it. */
  options?: (args: unknown[]) => unknown;
}

/** Reports each call of a method, without its result. Work that isn't a method has `reportedCall`. */
export const reportApiInvokeDecorator =
  ({ report = reporter, options = (args) => args }: DecoratorOptions = {}) =>
  <This extends object, Args extends unknown[], Result>(
    method: (this: This, ...args: Args) => Result,
    context: Pick<ClassMethodDecoratorContext, 'name'>,
  ) =>
    function (this: This, ...args: Args): Result {
      // The build shortens the names of classes, so a client is known by its place in the list.
      const owner = report.clientList.includes(this as ReportingClient) ? 'Client' : this.constructor.name;
      const call = report.reportApiInvoke((this as Partial<ReportingClient>)._sessionId ?? null, {
        name: `${owner}.${String(context.name)}`,
        options: options(args),
        tag: ApiTag.TRACER,
        reportResult: false,
      });
      return answerWith(call, () => method.apply(this, args)) as Result;
    };
