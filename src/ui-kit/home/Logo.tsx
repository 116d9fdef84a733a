export function Logo({ size }: { size: number }) {
  return (
    <svg className="home-logo" width={size} height={size} viewBox="0 0 28 28" aria-hidden>
      <rect width="28" height="28" rx="7" />
      <path d="M7 9h14v8H7zM10 21h8" />
    </svg>
  );
}
