/** A night in a room: wind from the start, a tower of cards at the end. All projects have this picture. */
export const RoomPicture = () => (
  <svg class="room-picture" viewBox="0 0 320 120" preserveAspectRatio="xMidYMax meet" aria-hidden="true">
    {/* Sky and floor go on where there is more room. */}
    <rect x="-160" y="-240" width="640" height="360" fill="#1d2740" />
    <rect x="128" y="14" width="56" height="40" rx="3" fill="#32446e" />
    <circle cx="168" cy="28" r="7" fill="#f6e7bd" />
    <rect x="-160" y="96" width="640" height="24" fill="#4a3a34" />
    <path d="M30 96l10-26h20l10 26z" fill="#65718c" />
    <rect x="26" y="44" width="48" height="30" rx="8" fill="#e8893c" />
    <rect x="72" y="50" width="22" height="18" rx="3" fill="#c46a26" />
    <path d="M104 50h44M104 60h62M104 70h40" stroke="#d6e6f5" stroke-width="3" stroke-linecap="round" />
    <path
      d="M204 96l12-24 12 24 12-24 12 24 12-24 12 24M216 72l12-24 12 24 12-24 12 24M228 48l12-24 12 24M212 72h56M224 48h32"
      fill="none"
      stroke="#f2ede2"
      stroke-width="4"
      stroke-linejoin="round"
    />
  </svg>
);
