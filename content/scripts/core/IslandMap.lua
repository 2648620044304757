-- The map of the island: the towns of the league, and the roads on which the season leads from one to the next. A scene of its
-- own, shown as an image of the panel.
local IslandMap = {}

-- Pixels between two points of a road, and how strongly roads are curved.
local pointSpacing, curvature = 12, 0.12

-- The towns in the order in which the season leads to them, beginning with the user's own.
local function Stops()
    local stops = { Club.now.slot }
    for _, id in ipairs(Club.now.season.order) do table.insert(stops, id) end
    return stops
end

local function TownPosition(id) return Vector2(Towns[id].x * 100, Towns[id].y * 100) end

-- Points along a curve from one town to the next.
local function Curve(from, to)
    local a, b, points = TownPosition(from), TownPosition(to), {}
    local direction = b - a
    local middle = (a + b) * 0.5 + Vector2(-direction.Y, direction.X) * curvature
    local steps = math.max(2, math.floor(math.sqrt(direction.X * direction.X + direction.Y * direction.Y) / pointSpacing))
    for i = 0, steps do
        local t = i / steps
        points[i + 1] = a * ((1 - t) * (1 - t)) + middle * (2 * t * (1 - t)) + b * (t * t)
    end
    return points
end

local function Place(node, at) node.Position = Vector3(at.X, at.Y, 0) end

-- The angle by which an arrow that points north has to turn to point from one position to another.
local function ArrowAngle(from, to) return math.deg(math.atan2(from.X - to.X, to.Y - from.Y)) end

-- Creates the scene, still without towns and roads.
function IslandMap:CreateScene()
    self.world = Screen.Make("RenderTexture/LeagueMap")
    self.picture = Texture(1280, 720)
    self.world:Find(Camera, "camera").Target = self.picture
    self.map = self.world:Find(MapView, "table")
    local towns = self.world:Find(LeagueMap)
    towns.onClick = function(_, town) self.visited(tonumber(town.Name)) end
    self.towns, self.drawn, self.stands = towns, nil, nil
end

-- Draws roads and towns, unless nothing has changed since the last time.
function IslandMap:Draw()
    if not alive(self.world) then self:CreateScene() end
    self.world.Active = true
    local season = Club.now.season
    local state = season.no .. "/" .. Season.Played() .. "/" .. Club.now.shirts[1]
    if self.drawn == state then return end
    self.drawn = state
    self:DrawRoads(self:AddSigns())
    self.towns:Refresh()
end

-- Prepares the first image of the map, which takes longest, in three steps: loading the island, drawing it alone, and adding its
-- towns.
function IslandMap:Prepare()
    if not alive(self.world) then
        self:CreateScene()
        self.world.Active = false
        return true
    elseif not self.world.Active then
        self.world.Active = true
        return true
    end
    self:Draw()
    self.towns:After(0.1, function()
        if Screen.Now() ~= League then self.world.Active = false end
    end)
end

-- Shows the map in a panel. `leaves`: the marker is about to move to the next match, and does not show the last road first.
function IslandMap:Show(ui, leaves)
    self.ui = ui
    self:Draw()
    ui:Find(Image, "map").Texture = self.picture
    self:ShowFlag()
    if self.stands == self.drawn then return end
    self.stands = self.drawn
    local season, stops, round, marker = Club.now.season, Stops(), Season.Played(), self.map.player
    -- If the user left while the marker was on its way, it is at its destination now.
    Tween.StopAll(marker)
    marker.Scale = Vector3(1, 1, 1)
    -- When the map is first opened after a match, the marker moves along the road that has been played.
    local travels = not leaves and round > 0 and self.seen ~= season.no .. "/" .. round
    self.seen = season.no .. "/" .. round
    Place(marker, TownPosition(stops[travels and round or round + 1]))
    if travels then self.map:DOPath("played", "2") end
end

-- Shows a flag over the town where the scout has found a player, until the user has decided. It is on the panel above the image
-- of the map, which is not rendered while nothing changes.
function IslandMap:ShowFlag()
    local scout, holder = Club.now.scout, self.ui:Find(Node, "flags")
    -- If the player has waited over the summer, his town may have left the league, and is not on the map.
    if scout and Season.League(scout.from) ~= Club.now.season.league then scout = nil end
    local flag = alive(self.flag) and self.flag or nil
    if flag and (not scout or flag.Name ~= tostring(scout.from)) then
        self.map:HideNpc(flag)
        self.flag, flag = nil, nil
    end
    if not scout or flag then return end
    flag = Screen.Make("ui/League/Flag", holder)
    flag.Name = tostring(scout.from)
    flag:Find(Widget).At = self:ToPanelPosition(TownPosition(scout.from)) - holder:Find(Widget).At + Vector2(0, -42)
    self.flag, self.map.npcView = flag, holder
    self.map:Init(self.world:Find(Node, "table/map/ways"))
end

-- Converts a point of the map to a position on the panel.
function IslandMap:ToPanelPosition(at)
    local image = self.ui:Find(Image, "map")
    local place = self.world:Find(Node, "table").WorldPosition + Vector3(at.X / 100, at.Y / 100, 0)
    local seen = self.world:Find(Camera, "camera"):ToScreen(place)
    return image.At + Vector2(seen.X / self.picture.Width * image.Size.X, seen.Y / self.picture.Height * image.Size.Y)
end

-- Handles a click on the image of the map: if it has hit a town, calls `visited`.
function IslandMap:HandleClick(pointer)
    local image = self.ui:Find(Image, "map")
    local at = image:ToLocal(pointer.Screen)
    self.towns:MovePlayer(Vector3(at.X / image.Size.X * self.picture.Width, at.Y / image.Size.Y * self.picture.Height, 0))
end

local function Clear(node)
    for _, child in ipairs(node.Children) do child:Destroy() end
end

-- Loads pieces of the map by their names, and returns a function that creates a copy of one. Each layout is looked up only once,
-- because the map needs many copies.
local function Pieces(...)
    local names, layouts = { ... }, {}
    LuaHelper.GetResManager():LoadMould("League", names, function(found)
        for i, name in ipairs(names) do layouts[name] = found[i] end
    end)
    return function(name, parent)
        local made = LuaHelper.Instantiate(layouts[name])
        made:Move(parent)
        return made
    end
end

-- Draws the roads. `names`: positions of the towns' names, where roads are interrupted.
function IslandMap:DrawRoads(names)
    local function IsBelowName(point)
        for _, name in ipairs(names) do
            if math.abs(point.X - name.at.X) < name.half and math.abs(point.Y - name.at.Y) < name.high then return true end
        end
        return false
    end
    local ways, stops, Piece = self.world:Find(Node, "table/map/ways"), Stops(), Pieces("Road", "Dot")
    Clear(ways)
    for round = 1, Season.Matches do
        local way = Piece("Road", ways)
        way.Name = tostring(round)
        Place(way, Vector2(0, 0))
        local points = Curve(stops[round], stops[round + 1])
        for i, point in ipairs(points) do
            if round <= Season.Played() then
                if i > 1 and not IsBelowName(point) and not IsBelowName(points[i - 1]) then
                    local piece, before = Piece("Road", way):Find(Image), points[i - 1]
                    Place(piece.Node, Vector2(0, 0))
                    piece.Color = Club.Colour()
                    LuaHelper.DrawLine(piece, Vector2(before.X, -before.Y), Vector2(point.X, -point.Y), 6)
                end
            elseif i > 2 and i < #points - 1 or i == #points then
                local dot = Piece("Dot", way):Find(Image)
                Place(dot.Node, point)
                dot.Alpha = (i == #points or IsBelowName(point)) and 0 or round == Season.Played() + 1 and 0.95 or 0.3
                -- Halfway, the marker's arrow turns with the curve.
                if i == math.ceil(#points / 2) then dot.Node:Add(MapWayPoint).angle = ArrowAngle(point, points[#points]) end
            end
        end
    end
    if Season.Played() == 0 then return end
    local played = Node("played", ways)
    for _, point in ipairs(Curve(stops[Season.Played()], stops[Season.Played() + 1])) do Place(Node("point", played), point) end
end

-- Letters for a match that was won, drawn or lost.
local outcomes = { "FormWon", "FormDrawn", "FormLost" }

-- Adds the signs of the towns. Returns where their names are.
function IslandMap:AddSigns()
    -- Signs lean towards the camera, so their names cover what is further south on the map.
    local below, high, margin = 26, 17, 5
    local names = {}
    local signs, fixture = self.world:Find(Node, "table/map/signs"), Season.Fixture()
    Clear(signs)
    local stops = Stops()
    local Piece = Pieces("Sign")
    -- Signs in the south are in front of the others.
    table.sort(stops, function(a, b) return Towns[a].y > Towns[b].y end)
    for _, id in ipairs(stops) do
        local sign = Piece("Sign", signs):Find(Widget)
        sign.Node.Name = tostring(id)
        Place(sign.Node, TownPosition(id))
        local following, own = fixture and fixture.other == id, id == Club.now.slot
        local crest, name, ended = sign:Find(Image, "board/crest"), sign:Find(Text, "board/name"), sign:Find(Text, "board/result")
        crest.Source, crest.Data, crest.Node.Name = Club.Crest(id), id, tostring(id)
        crest.Size = following and Vector2(78, 78) or own and Vector2(66, 66) or Vector2(52, 52)
        name.Value, name.FontSize = Club.DisplayName(id), following and 25 or 20
        local half = name.Extent.X / 2 + margin
        for round, other in ipairs(Club.now.season.order) do
            local score = Club.now.season.results[round]
            if other == id and score then
                -- Only the opponents' name is beside the score, so it says who won, with the user's goals first: "W 2–1".
                local outcome = score[1] > score[2] and 1 or score[1] == score[2] and 2 or 3
                ended.Value = Texts.Get(outcomes[outcome]) .. " " .. score[1] .. "–" .. score[2]
                local gap = 7
                half = half + (ended.Extent.X + gap) / 2
                ended.At = Vector2((name.Extent.X + gap) / 2, 18)
                name.At = Vector2(-(ended.Extent.X + gap) / 2, 18)
                ended:Find(UGUISelector).index = outcome
            end
        end
        table.insert(names, { at = TownPosition(id) - Vector2(0, below), half = half, high = high })
    end
    return names
end

-- Moves the marker along the road to the next town, then calls `arrived`.
function IslandMap:MoveMarker(fixture, arrived)
    -- Hides the flag: it is on the panel above the image of the map, and would not be enlarged with the map at the end.
    if alive(self.flag) then self.map:HideNpc(self.flag) end
    self.flag = nil
    local way = tostring(fixture.round)
    if fixture.home then return self.map:Goto(way, "1", arrived) end
    local points = Curve(Stops()[fixture.round], fixture.other)
    self.map.player:Find(Node, "Direction").Angles = Vector3(0, 0, ArrowAngle(points[1], points[math.ceil(#points / 2)]))
    self.map:GoOutside(way, "2", arrived)
end

-- Hides the map. If the user leaves on the way to a match, it is rebuilt next time.
function IslandMap:Hide(isTravelling)
    if not alive(self.world) then return end
    if isTravelling then self.world:Destroy() else self.world.Active = false end
end

return IslandMap
